import { isSameData } from "../../src/base/values/isSameData.ts";
import type { GroupNames } from "../contents/groupRows.ts";
import type { Attachment, Form } from "../records/Form.ts";
import type { FormContent } from "../records/FormContent.ts";
import { Caller } from "../session/Caller.ts";
import { companiesOf, creatorsOf, partnersOf } from "../store/FormTable.ts";
import { judgedContent } from "../store/judgedContent.ts";
import { isSame, meetsConditions, tagsIn } from "../store/meetsConditions.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import { restrictingTags } from "../store/restrictionFor.ts";
import { tagsOn } from "../store/tagsOn.ts";
import { mayReceive } from "../templates/syncTargets.ts";
import { describeAttachment, passedDownTo, visibleIn } from "./attachmentsOf.ts";
import { FormAccess, gives } from "./FormAccess.ts";
import type { Beside, FormWriter, Heritage } from "./FormWriter.ts";
import { handOn, handTalksOn } from "./handOn.ts";
import { tellOfSharing } from "./notify.ts";
import { filledKeys, revealing } from "./Sight.ts";
import { attachmentsLeftTo } from "./sentAttachments.ts";
import type { SuccessorKeys } from "./successorKeys.ts";
import { updateFollowers } from "./updateFollowers.ts";

interface Replacing {
  /** Who gets a successor each. */
  partnerIds?: readonly string[];
  /** Where the fields of the forerunners lie in the successor; under the same keys unless told otherwise. */
  keysOf?: SuccessorKeys;
  /** What its rows are called that were made of several. */
  groups?: GroupNames;
  /** Whether a forerunner holds more by now than its successor has got from it: it stays. */
  holdsMore?(form: Form): boolean;
}

/**
 * Puts a new document in the place of others, with all that hangs on them. It was made with all that they hold. Those stay whose
 * readers would lose it, or would read more in it.
 */
export class Succession {
  /** The tags that keep the successor from people, each with the user who has set it. */
  readonly taggedBy: Form["taggedBy"];
  readonly #partnerIds: readonly string[];
  readonly #keysOf: SuccessorKeys;
  readonly #groups: GroupNames | undefined;
  readonly #replaced: Form[] = [];
  /** The first document that was made, if there are several. */
  #successor: Form | undefined;

  constructor(
    readonly access: FormAccess,
    readonly templateId: string,
    readonly forerunners: readonly Form[],
    { partnerIds = [], keysOf = () => (key) => key, groups, holdsMore = () => false }: Replacing = {},
  ) {
    this.#partnerIds = partnerIds;
    this.#keysOf = keysOf;
    this.#groups = groups;
    const decides = decidingTags(access.store, templateId);
    const removable = forerunners.filter(
      (form) =>
        access.may("view", form) &&
        access.may("delete", form) &&
        !access.isLockedByTag(form) &&
        !holdsMore(form),
    );
    this.taggedBy = Object.fromEntries(
      removable.flatMap(({ content, taggedBy }) =>
        content.tags.filter(decides).map((tagId) => [tagId, taggedBy[tagId]]),
      ),
    );
    if (!areOpenedAlike(access, forerunners)) return;
    for (const form of removable)
      if (this.#keepsReaders(form) && this.#keepsPartners(form) && !this.#bringsToLight(form))
        this.#replaced.push(form);
  }

  replaces(formId: string): boolean {
    return this.#replaced.some((form) => form.formId === formId);
  }

  /** Stores a successor, with what belonged to its forerunners. */
  create(writer: FormWriter, content: FormContent, formId = newId(), beside: Beside = {}): Form {
    if (this.#isToGoOn) this.access.store.formVersions.handOn(this.#replaced[0].formId, formId);
    const heritage = this.#heritageFor(content);
    const attachments = [...heritage.attachments, ...(beside.attachments ?? [])];
    const withheld = { ...heritage.withheld, ...beside.withheld };
    const all = { ...heritage, ...beside, attachments, withheld };
    const form = writer.create(this.#withLinks(content), formId, this.taggedBy, all);
    this.#successor ??= form;
    return form;
  }

  /**
   * The attachments that a successor will find beside it: they come along from the forerunners, or are passed down by the
   * documents that it will stand below.
   */
  attachmentsFor(content: FormContent, { groups = this.#groups, isShown = false } = {}): Attachment[] {
    const { access } = this;
    const shownIn = (form: Form) =>
      visibleIn(form, access).map((each) => ({ ...describeAttachment(each, form, access), readOnly: true }));
    const all = isShown
      ? this.#replaced.map((form) => ({ ...form, attachments: shownIn(form) }))
      : this.#replaced;
    return [
      ...this.#leftTo(content, all, groups),
      ...passedDownTo({ content: this.#withLinks(content) }, access),
    ];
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
    updateFollowers(writer, successor);
    for (const partnerId of partnersOf(successor)) tellOfSharing(store, caller, partnerId, successor);
  }

  /** Whether the successor goes on as the one document that it replaces: several have no common history. */
  get #hasHistory(): boolean {
    return this.#replaced.length === 1 && this.#replaced[0].content.templateId === this.templateId;
  }

  /** Of several new documents, the first one does. */
  get #isToGoOn(): boolean {
    return this.#hasHistory && !this.#successor;
  }

  #leftTo(content: FormContent, forms: readonly Form[], groups = this.#groups): Attachment[] {
    const { store } = this.access;
    return forms.flatMap((form) => attachmentsLeftTo(content, form, store, this.#keysOf(form), groups));
  }

  #heritageFor(content: FormContent): Heritage {
    const { caller } = this.access;
    const all = this.#replaced;
    // Copies of the one that it goes on as come back to it.
    const [{ arrivals, withheld, pasted }, formerCreators] = this.#isToGoOn
      ? [all[0], creatorsOf(all[0])]
      : [{} as Partial<Form>];
    return {
      ...{ arrivals, withheld, pasted, formerCreators },
      attachments: this.#leftTo(content, all).map((each) => ({ ...each, attachmentId: newId() })),
      watchers: [...new Set(all.flatMap(({ watchers }) => watchers))],
      groupIds: [...new Set(all.flatMap(({ groupIds }) => groupIds))],
      ownerId: all.find(({ tenantId }) => tenantId === caller.tenantId)?.ownerId ?? caller.userId,
      grants: [...new Map(all.flatMap(({ grants }) => grants).map((each) => [each.userId, each])).values()],
      shares: [...new Map(all.flatMap(({ shares }) => shares).map((each) => [each.tenantId, each])).values()],
      link: all.find(({ link }) => link)?.link,
      sharedFrom: latestOf(all.map(({ sharedFrom = {} }) => sharedFrom)),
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

  /** Whoever has been let in to this document alone would read in the successor what the others hold. */
  #keepsReaders(form: Form): boolean {
    const { store } = this.access;
    const partners = partnersOf(form);
    if (partners.length && this.#partnerIds.length) return false;
    const grants = form.grants.filter((grant) => gives(grant, "view"));
    const readerIds = [form.ownerId ?? "", ...grants.map(({ userId }) => userId)];
    const mayView = (userId: string, other: Form) => {
      const [user, tenant] = [store.users.get(userId), store.tenants.get(form.tenantId)];
      return !user || !tenant || new FormAccess(store, Caller.of(store, user, tenant)).may("view", other);
    };
    return this.forerunners.every(
      (other) =>
        other === form ||
        (isSameData(other.content.divs, form.content.divs) &&
          partners.every((partnerId) => partnersOf(other).includes(partnerId)) &&
          readerIds.every((userId) => mayView(userId, other))),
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

  /** Whether the author or a partner would see in the successor what is hidden from them now. */
  #bringsToLight(form: Form): boolean {
    const { access, templateId } = this;
    const made = { templateId, tags: Object.keys(this.taggedBy) };
    const isRevealed = revealing(access, [form], made, this.#partnerIds, partnersOf(form));
    const keyThere = this.#keysOf(form);
    const attached = form.attachments.flatMap(({ keys }) => keys);
    return (
      filledKeys(form.content).some((key) => isRevealed(key, keyThere(key))) ||
      attached.some((key) => isRevealed(key, keyThere(key) ?? key))
    );
  }
}

/** When each partner had got all of several documents: what was said before is not for it. */
function latestOf(moments: NonNullable<Form["sharedFrom"]>[]): Form["sharedFrom"] {
  const all = moments.flatMap((each) => Object.entries(each));
  return Object.fromEntries(all.sort(([, one = ""], [, other = ""]) => one.localeCompare(other)));
}

/** Whether the same roles open all of these documents, as far as their conditions say. */
function areOpenedAlike({ store, caller }: FormAccess, forms: readonly Form[]): boolean {
  const companies = forms.flatMap(companiesOf);
  const roles = store.roles.where(
    ({ tenantId, restrictor }) => companies.includes(tenantId) && Boolean(restrictor?.segments?.length),
  );
  if (forms.length === 1 || !roles.length) return true;
  const met = forms.map((form) => {
    const judged = judgedContent(store, form);
    return roles.map(({ restrictor, tenantId }) =>
      meetsConditions(judged, restrictor, { today: caller.today, tags: tagsOn(store, form, tenantId) }),
    );
  });
  return met.every((each) => isSameData(each, met[0]));
}

/** Tells the tags that keep a document or some of its values from people, or open it to them, also after an edit. */
function decidingTags({ templates, roles, tags }: Store, templateId: string): (tagId: string) => boolean {
  const template = templates.get(templateId);
  const restricting = template ? restrictingTags(template) : [];
  const named = roles.all().flatMap(({ restrictor }) => tagsIn(restrictor));
  return (tagId) => {
    const tag = tags.get(tagId);
    const isNamed = named.some((name) => isSame(tagId, name) || isSame(tag?.name, name));
    return restricting.includes(tagId) || (isNamed && !tag?.clearOnEdit);
  };
}
