import { isInRow } from "../../src/base/entries/dataKeys.ts";
import { groupBy } from "../../src/base/values/groupBy.ts";
import { Caller } from "../session/Caller.ts";
import { newId } from "../store/newId.ts";
import { authorizedTags } from "../templates/authorizedTags.ts";
import { restrictingTags } from "../templates/restrictionFor.ts";
import { mayReceive } from "../templates/syncTargets.ts";
import type { Form, FormContent } from "./Form.ts";
import { FormAccess } from "./FormAccess.ts";
import { partnersOf } from "./FormTable.ts";
import type { Beside, FormWriter, Heritage } from "./FormWriter.ts";
import { handOn, handTalksOn } from "./handOn.ts";
import { fieldsOfMarkers, markersOf } from "./locationOf.ts";
import { mix } from "./mix.ts";
import { tellOfSharing } from "./notify.ts";
import { comesToLight, filledKeys, type Sight, sightsAt } from "./Sight.ts";
import { attachmentsIn } from "./sentAttachments.ts";
import type { SuccessorKeys } from "./successorKeys.ts";

interface Replacing {
  /** Who gets a successor each. */
  partnerIds?: readonly string[];
  /** Where attachments of the forerunners belong in the successor; under the same fields unless told otherwise. */
  keysOf?: SuccessorKeys;
  /** Whether a forerunner holds more by now than its successor has got from it: it stays. */
  hasChanged?(form: Form): boolean;
}

/**
 * Puts a new document in the place of others, with all that hangs on them. What is hidden in them is neither lost nor
 * brought to light: it goes on under the same keys and the same tags, and a document with which that can't be done stays.
 */
export class Succession {
  /** The tags that keep the successor restricted, each with the user who has set it. */
  readonly taggedBy: Form["taggedBy"];
  readonly #partnerIds: readonly string[];
  readonly #keysOf: SuccessorKeys;
  readonly #replaced: Form[] = [];
  /** The content that each hidden value is taken from, by data key. */
  readonly #origins = new Map<string, { content: FormContent; stored?: string }>();
  /** The first document that was made, if there are several. */
  #successor: Form | undefined;

  constructor(
    readonly access: FormAccess,
    readonly templateId: string,
    readonly forerunners: readonly Form[],
    { partnerIds = [], keysOf = () => (key) => key, hasChanged = () => false }: Replacing = {},
  ) {
    this.#partnerIds = partnerIds;
    this.#keysOf = keysOf;
    const template = access.store.templates.get(templateId);
    const restricting = template ? restrictingTags(template) : [];
    const removable = forerunners.filter(
      (form) => access.may("delete", form) && !access.isLockedByTag(form) && !hasChanged(form),
    );
    this.taggedBy = Object.fromEntries(
      removable.flatMap(({ content, taggedBy }) =>
        content.tags.filter((tagId) => restricting.includes(tagId)).map((tagId) => [tagId, taggedBy[tagId]]),
      ),
    );
    for (const form of removable) this.#take(form);
  }

  /** Stores a successor, with what its author couldn't see and what belonged to its forerunners. */
  create(writer: FormWriter, content: FormContent, formId = newId(), beside: Beside = {}): Form {
    let whole = content;
    const origins = Array.from(this.#origins.values(), (origin) => origin.content);
    for (const origin of new Set(origins))
      whole = mix(whole, origin, (key) => this.#origins.get(key)?.content === origin);
    if (this.#hasHistory && !this.#successor)
      this.access.store.formVersions.handOn(this.#replaced[0].formId, formId);
    const heritage = this.#heritageFor(whole);
    const attachments = [...heritage.attachments, ...(beside.attachments ?? [])];
    const all = { ...heritage, ...beside, attachments };
    const form = writer.create(this.#withLinks(whole), formId, this.taggedBy, all);
    this.#successor ??= form;
    return form;
  }

  removeForerunners(writer: FormWriter): void {
    const { store, caller } = this.access;
    const successor = this.#successor;
    if (!successor) return;
    const place = { hasHistory: this.#hasHistory, isShared: this.#replaced.length > 1 };
    for (const form of this.#replaced) {
      // Other people may see documents of another template.
      if (form.content.templateId === this.templateId) handTalksOn(store, form.formId, successor.formId);
      handOn(store, form.formId, successor.formId, place);
      writer.remove(form, successor.formId);
    }
    for (const partnerId of partnersOf(successor)) tellOfSharing(store, caller, partnerId, successor);
  }

  /** Whether the successor goes on as the one document that it replaces: several have no common history. */
  get #hasHistory(): boolean {
    return this.#replaced.length === 1 && this.#replaced[0].content.templateId === this.templateId;
  }

  #heritageFor(content: FormContent): Heritage {
    const all = this.#replaced;
    return {
      attachments: all
        .flatMap((form) => attachmentsIn(content, form, this.access.store, this.#keysOf(form)))
        .map((attachment) => ({ ...attachment, attachmentId: newId() })),
      watchers: [...new Set(all.flatMap(({ watchers }) => watchers))],
      groupIds: [...new Set(all.flatMap(({ groupIds }) => groupIds))],
      grants: [...new Map(all.flatMap(({ grants }) => grants).map((each) => [each.userId, each])).values()],
      shares: [...new Map(all.flatMap(({ shares }) => shares).map((each) => [each.tenantId, each])).values()],
      link: all.find(({ link }) => link)?.link,
      sharedFrom: Object.assign({}, ...all.map(({ sharedFrom }) => sharedFrom)),
    };
  }

  /** The successor stands below the same documents, and belongs to the same task. */
  #withLinks(content: FormContent): FormContent {
    const replacedIds = this.#replaced.map(({ formId }) => formId);
    const parentIds = this.#replaced.flatMap((form) => form.content.parentIds);
    const taskEventId = this.#replaced.find((form) => form.content.taskEventId)?.content.taskEventId;
    return {
      ...content,
      parentIds: [...new Set([...content.parentIds, ...parentIds])].filter((id) => !replacedIds.includes(id)),
      taskEventId: content.taskEventId ?? taskEventId,
    };
  }

  #take(form: Form): void {
    const { content } = form;
    const hidden = this.access.restrictionOf(form).hiddenKeysOf(content);
    const stored = storedByKey(content);
    const hasPlace = (key: string) => {
      const taken = this.#origins.get(key);
      return !taken || taken.stored === stored.get(key);
    };
    if (!hidden.every(hasPlace) || !this.#staysHidden(hidden, content)) return;
    if (!this.#keepsReaders(form) || !this.#keepsPartners(form) || this.#bringsToLight(form)) return;
    for (const key of hidden) this.#origins.set(key, { content, stored: stored.get(key) });
    this.#replaced.push(form);
  }

  /** Whoever has been let in to this document alone would read in the successor what the others hold. */
  #keepsReaders(form: Form): boolean {
    const { store } = this.access;
    const partners = partnersOf(form);
    if (partners.length && this.#partnerIds.length) return false;
    const mayView = (userId: string, other: Form) => {
      const [user, tenant] = [store.users.get(userId), store.tenants.get(form.tenantId)];
      return !user || !tenant || new FormAccess(store, Caller.of(store, user, tenant)).may("view", other);
    };
    return this.forerunners.every(
      (other) =>
        partners.every((partnerId) => partnersOf(other).includes(partnerId)) &&
        form.grants.every(({ userId }) => mayView(userId, other)),
    );
  }

  /** There can be one partner that a document is exchanged with. Another template may not reach all of the partners. */
  #keepsPartners(form: Form): boolean {
    const { store } = this.access;
    const linked = [...this.#replaced, form].flatMap(({ link }) => link?.partnerId ?? []);
    if (new Set(linked).size > 1) return false;
    if (form.content.templateId === this.templateId) return true;
    const template = store.templates.get(this.templateId);
    const successor = { ...form, content: { ...form.content, templateId: this.templateId } };
    return (
      (form.shares.length === 0 || template?.isMultiPartnerSharing === true) &&
      partnersOf(form).every((partnerId) => mayReceive(store, partnerId, successor))
    );
  }

  /** Whether the author or a partner would see under the same keys what is hidden from them now. */
  #bringsToLight(form: Form): boolean {
    const { access, templateId } = this;
    const tags = Object.keys(this.taggedBy);
    const sights: Sight[] = [
      [access.restrictionOf(form), access.restrictionUnder(templateId, tags)],
      ...sightsAt(access.store, [...partnersOf(form), ...this.#partnerIds], [form], { templateId, tags }),
    ];
    const keyThere = this.#keysOf(form);
    const attached = form.attachments.flatMap(({ keys }) => keys);
    return (
      filledKeys(form.content).some((key) => comesToLight(sights, key, key)) ||
      attached.some((key) => comesToLight(sights, key, keyThere(key)))
    );
  }

  /**
   * Values in rows would have to find these in another document. Under another template the caller may have other tags to set
   * and to remove.
   */
  #staysHidden(keys: string[], forerunner: FormContent): boolean {
    const { access, templateId } = this;
    const kept = Object.keys(this.taggedBy);
    const free = authorizedTags(access.store, access.caller, templateId).map(({ tagId }) => tagId);
    const states = forerunner.templateId === templateId ? [kept] : [[], [...kept, ...free]];
    return states.every((tags) => {
      const restriction = access.restrictionUnder(templateId, tags);
      return keys.every((key) => restriction.isHidden(key) && !isInRow(key));
    });
  }
}

/** The values, files and places of each key, as a text to be compared. */
function storedByKey(content: FormContent): ReadonlyMap<string, string> {
  const stored = [
    ...content.data.map(({ k, v }) => ({ key: k, value: [v] })),
    ...content.files.map(({ key, fileId }) => ({ key, value: { fileId } })),
    ...markersOf(content).flatMap((marker) =>
      fieldsOfMarkers([marker]).map((key) => ({ key, value: { marker } })),
    ),
  ];
  const groups = groupBy(stored, ({ key }) => key);
  return new Map([...groups].map(([key, group]) => [key, JSON.stringify(group)]));
}
