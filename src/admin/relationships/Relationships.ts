import { action, observable, observableRef } from "mobx";
import { reportFailure } from "../../base/events/reportFailure";
import { Collection } from "../../base/records/Collection";
import { readRecord } from "../../base/records/readRecord";
import { isText, mayHaveArrived, RequestError } from "../../base/transfer/http";
import { Request } from "../../core/requests/Request";
import { Account } from "../../core/session/Account";
import { MergeSettings } from "../../data/merging/MergeSettings";
import { MergeTemplate } from "../../data/merging/MergeTemplate";
import type { MergeTemplateData } from "../../data/templates/MergeRelation";
import type { Template } from "../../data/templates/Template";

/** The defaults of an origin, or one of its targets. */
export type Relationship = MergeSettings | MergeTemplate;

/** Whether documents can be made from those of one of the company's own templates. */
export function isSettingsSet(template: Template): boolean {
  const { mergeSettings, mergeTemplates } = template;
  return isOwnTemplate(template) && (Number(mergeSettings?.action) > 0 || mergeTemplates.length > 0);
}

export function isOwnTemplate({ templateId, syncFrom }: Template): boolean {
  return Boolean(templateId) && !syncFrom;
}

/** The relationships of one origin as the server has them. Each write reaches the device's template, too. */
export class Relationships {
  readonly targets: Collection<MergeTemplate>;
  /** Missing until it has been loaded. */
  @observableRef accessor defaults: MergeSettings | undefined;
  @observable accessor hasFailed = false;
  readonly templateId: string;
  /** The origin's time at which the relationships were like this. */
  #loadedChange = "";
  /** New targets whose answer was lost. */
  readonly #perhapsStored = new WeakSet<Relationship>();

  constructor(readonly origin: Template) {
    this.templateId = origin.templateId ?? "";
    const storage = MergeTemplate.storage(this.templateId);
    this.targets = new Collection(MergeTemplate, { storage, sort: [{ by: "description" }] });
  }

  /** Another user is designing the origin. */
  get isLocked(): boolean {
    const { lockedBy } = this.origin;
    return Boolean(lockedBy) && lockedBy !== Account.getUser()?.userId;
  }

  async load(): Promise<void> {
    try {
      const storage = MergeSettings.storage(this.templateId);
      [this.defaults] = await Promise.all([readRecord(MergeSettings, storage), this.targets.load()]);
      this.#loadedChange = this.defaults?.lastChange ?? "";
    } catch (error) {
      this.hasFailed = true;
      throw error;
    }
  }

  /** Sends a changed copy of a relationship, which takes over the answer. A failure leaves it as it was. */
  async save(relationship: Relationship, changed: Relationship): Promise<void> {
    const lastChange = this.#knownChange;
    changed.set({ lastChange });
    await Account.whileSignedIn({}, async () => {
      if (!(changed instanceof MergeTemplate)) await MergeSettings.storage(this.templateId).update(changed);
      else if (changed.isNew) await this.#create(relationship, changed);
      else await this.#update(relationship, changed);
    });
    relationship.load(changed.toStored(), { whole: true });
    await this.#takeOver(changed.lastChange, lastChange);
  }

  /** Whether it takes a deletion to be rid of a target. */
  mayBeStored(target: MergeTemplate): boolean {
    return !target.isNew || this.#perhapsStored.has(target);
  }

  async erase(target: MergeTemplate): Promise<void> {
    const lastChange = this.#knownChange;
    const answer = await Request.delete<string>({
      url: MergeTemplate.storage(this.templateId).urlOf(target.targetId),
      params: { lastChange },
      mayBeEmpty: false,
      accepts: isText,
    });
    this.targets.remove(target);
    await this.#takeOver(answer, lastChange);
  }

  async #create(target: Relationship, sent: MergeTemplate): Promise<void> {
    try {
      await MergeTemplate.storage(this.templateId).create(sent);
    } catch (error) {
      if (mayHaveArrived(error)) this.#perhapsStored.add(target);
      throw error;
    }
  }

  /** A target that somebody else has removed is a new one: saved again, it is made again, and given up, it is gone. */
  async #update(target: Relationship, sent: MergeTemplate): Promise<void> {
    try {
      await MergeTemplate.storage(this.templateId).update(sent);
    } catch (error) {
      if (error instanceof RequestError && error.status === 409) target.markErased();
      throw error;
    }
  }

  /** The origin's time up to which this device knows both the template and its relationships. */
  get #knownChange(): string {
    return [this.origin.lastChange ?? "", this.#loadedChange].sort()[0];
  }

  /** The same time again says that others have changed the template, too: their relationships are shown then. */
  async #takeOver(lastChange = "", before: string): Promise<void> {
    if (lastChange === before) await this.load().catch(reportFailure);
    this.#loadedChange = lastChange;
    this.#syncOriginTemplate(lastChange);
  }

  /** The menus that create documents read the template; with the server's time, a synchronization keeps it. */
  @action
  #syncOriginTemplate(lastChange: string): void {
    const saved = this.targets.records.filter((target) => !target.isNew);
    const mergeTemplates = saved.map(
      (target): MergeTemplateData => ({
        ...target.toStored(),
        targetId: target.targetId,
        templateId: target.templateId ?? "",
      }),
    );
    this.origin.set({ mergeSettings: this.defaults?.toStored() ?? {}, mergeTemplates, lastChange });
  }
}
