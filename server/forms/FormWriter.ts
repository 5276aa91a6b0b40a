import { clock } from "../../src/base/dates/clock.ts";
import { Refusal } from "../base/Refusal.ts";
import type { Arrival, Attachment, Form } from "../records/Form.ts";
import type { FormContent } from "../records/FormContent.ts";
import type { WatchlistRule } from "../records/records.ts";
import type { Template } from "../records/Template.ts";
import { beginWith } from "../store/inPortions.ts";
import { copyWith } from "../store/LongMembers.ts";
import { laterThan } from "../store/laterThan.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import { partnershipOf } from "../store/partnerNotes.ts";
import { hidingTags } from "../store/restrictionFor.ts";
import { tagsOn } from "../store/tagsOn.ts";
import { joinTask, leaveTasks } from "../tasks/taskLinks.ts";
import { authorizedTags, maySet } from "../templates/authorizedTags.ts";
import { mayHaveBegun } from "../templates/syncTargets.ts";
import { ChatAccess, settleMembersAbout } from "./ChatAccess.ts";
import { companyWhere, type FormAccess } from "./FormAccess.ts";
import { isMet, withMetRule } from "./metRule.ts";
import { notify } from "./notify.ts";
import { proposedNames } from "./proposedNames.ts";
import { catchUp, updateFollowers } from "./updateFollowers.ts";
import { withTag } from "./withTag.ts";

type Watcher = Pick<WatchlistRule, "userId" | "tenantId">;

/** To look for hundreds of conditions in more values than these takes more than a moment. */
const MOST_VALUES = 2000;

/** What comes along with a document's content, and the copy that brings it. */
export type Beside = Partial<Heritage> & { arrival?: Omit<Arrival, "lastChange"> };

/** What a document keeps when another one takes its place. */
export type Heritage = Pick<
  Form,
  "attachments" | "ownerId" | "watchers" | "grants" | "groupIds" | "shares" | "link" | "sharedFrom"
> &
  Copies;

/** What is known of a document's copies on devices. */
type Copies = Pick<Form, "arrivals" | "formerCreators" | "withheld" | "pasted">;

/** Where an edit comes from, and what it was made from. */
interface Origin extends Pick<Beside, "arrival"> {
  /** The tags that the editor got. */
  tags: string[];
  /** The device that gives its copy back. */
  device?: string;
  /** The same copy's last attempt, if nobody else has written the document since: its answer may have been lost. */
  repeats?: Arrival;
}

/** Where a copy comes from in which nothing has changed. */
interface Returned extends Omit<Origin, "repeats"> {
  /** Names the version that it holds. */
  lastChange?: string;
  /** It has come before. */
  isAgain: boolean;
}

/** So many copies are remembered that have written a document. */
const MOST_ARRIVALS = 20;
/** Of so many, also what they held, where that lacks what others have changed. */
const MOST_CONTENTS = 10;

/**
 * Stores documents with their history, in the name of one caller. What was made from a changed one follows it, and one that gets
 * free takes over what it has missed: whoever stores a document needn't see to that.
 */
export class FormWriter {
  constructor(
    readonly access: FormAccess,
    /** Examples are written as if in the past. */
    readonly present: () => number = clock.now,
  ) {}

  /** Inherited tags are set whether or not the caller may set them. */
  create(
    content: FormContent,
    formId = newId(),
    inherited: Form["taggedBy"] = {},
    { arrival, ...beside }: Beside = {},
  ): Form {
    const { caller, store } = this.access;
    const template = this.#openTemplate(content.templateId);
    const { begunWith = template.lastChange } = content;
    const { tenantId } = caller;
    const origin = { tenantId, content: { ...content, tags: Object.keys(inherited) } };
    const tags = this.#changeTags(origin, [], content.tags);
    const lastChange = this.nextTime(formId);
    const form: Form = {
      formId,
      tenantId,
      ownerId: caller.userId,
      content: {
        ...content,
        begunWith,
        proposedNames: content.proposedNames ?? proposedNames(store, template, begunWith),
        tags,
        lastChange,
      },
      watchers: [],
      grants: [],
      taggedBy: { ...this.#signTags(tags), ...inherited },
      groupIds: [],
      attachments: [],
      shares: [],
      ...beside,
      arrivals: withArrival(beside.arrivals, arrival, lastChange),
    };
    if (!this.access.may("create", form))
      throw new Refusal(403, "You have no right to create this document.");
    this.#tellAll(form, "Created");
    return this.#store(form);
  }

  /** Whether the caller can create documents of a template, also of one that comes back with them. */
  mayBegin(templateId: string): boolean {
    const { access } = this;
    const { templates, deletedTemplates } = access.store;
    const template = templates.get(templateId) ?? deletedTemplates.get(templateId);
    return template !== undefined && this.#isOpen(template) && access.mayCreateFrom(template);
  }

  /** Takes over what an editor has sent, and frees the document for others. */
  update(
    form: Form,
    content: FormContent,
    attachments: Attachment[],
    { tags: taken, device, arrival, repeats }: Origin,
  ): Form {
    const { caller, store } = this.access;
    // What the editor has just set says something of this edit.
    const isOwn = (tagId: string) =>
      repeats?.tags.includes(tagId) || (content.tags.includes(tagId) && !taken.includes(tagId));
    const isCleared = this.#clearsOnEdit(form, (tagId) => maySet(store, caller, tagId));
    const present = form.content.tags.filter((tagId) => isOwn(tagId) || !isCleared(tagId));
    const kept = this.#changeTags(form, taken, content.tags, present);
    // Whoever uses a one-time edit uses it up for all who had one.
    const usesGrant = form.grants.some(({ userId, endCount }) => userId === caller.userId && endCount);
    const grants = form.grants.map((grant) =>
      usesGrant && grant.endCount ? { ...grant, endCount: grant.endCount - 1 } : grant,
    );
    const lastChange = this.nextTime(form.formId);
    this.#tellAll({ ...form, content: { ...content, tags: kept } }, "Changed");
    const changed: Form = {
      ...form,
      ...givenBack(form, caller.userId, device),
      grants,
      taggedBy: this.#signTags(kept, form),
      content: { ...content, tags: kept, lastChange },
      attachments,
      arrivals: withArrival(form.arrivals, arrival, lastChange),
    };
    const stored = this.#store(changed, form);
    updateFollowers(this, stored);
    return stored;
  }

  /**
   * Takes back a copy that brings nothing new: that is no news to anybody, and leaves the tags but for those that its editor has
   * changed.
   */
  takeBack(
    form: Form,
    { tags, locationMarkers }: FormContent,
    { tags: taken, device, arrival, lastChange = "", isAgain }: Returned,
  ): Form {
    const { caller, store } = this.access;
    // One that comes again has freed the document before. By now, its user may have taken it on another device.
    const isHeld = !isAgain && form.lockedBy === caller.userId;
    const returned = store.forms.change(form, {
      ...(isHeld ? givenBack(form, caller.userId, device) : {}),
      content: copyWith(form.content, { locationMarkers }),
      arrivals: withArrival(form.arrivals, arrival, lastChange),
    });
    return this.setTags(returned, this.#changeTags(form, taken, tags));
  }

  /**
   * What comes from other documents is no edit: whoever has this one open can still send it. What said "approved" goes all the
   * same, unless only the names of rows are others.
   */
  follow(form: Form, content: FormContent, attachments: Attachment[], editorId: string): Form {
    const isSame = this.access.store.forms.longData.hasSameFields(form.content, content);
    const isCleared = this.#clearsOnEdit(form);
    const tags = content.tags.filter((tagId) => isSame || !isCleared(tagId));
    const changed = { ...form, content: copyWith(content, { tags }), attachments };
    if (!isSame) this.#tellAll(changed, "Changed");
    return this.#store(changed, form, editorId);
  }

  /** A tag is no change of the content: whoever has the document open can still send it. */
  setTags(form: Form, tags: string[]): Form {
    const before = form.content.tags;
    if (tags.length === before.length && tags.every((tagId) => before.includes(tagId))) return form;
    const content = copyWith(form.content, { tags });
    const added = tags.filter((tagId) => !before.includes(tagId));
    const removed = before.filter((tagId) => !tags.includes(tagId));
    this.#tellWatchers(form, ({ tenantId }) => {
      const seen = tagsOn(this.access.store, form, tenantId, added.length ? added : removed);
      const names = seen.map(({ name }) => name).join(", ");
      return names && (added.length ? `Tagged "${names}"` : `Tag "${names}" removed`);
    });
    return catchUp(this, this.#store({ ...form, taggedBy: this.#signTags(tags, form), content }, form));
  }

  /** Changes what is no news: what stands beside the content, such as who has the document. */
  change(form: Form, changes: Partial<Form>): Form {
    return catchUp(this, this.access.store.forms.change(form, changes));
  }

  /** The files stay: documents on devices that were made from this one may still name them. */
  remove(form: Form, successorId?: string): void {
    const { store, caller } = this.access;
    const { formId, tenantId, lockedBy, content } = form;
    const { templateId, title } = content;
    this.access.mustUnlock(form);
    if (lockedBy && lockedBy !== caller.userId)
      throw new Refusal(423, "Somebody is editing a document that this would remove. Try again later.");
    // The successor would lack what is still to come.
    if (lockedBy && successorId)
      throw new Refusal(
        423,
        "You are editing a document that this would replace. Submit or discard it first.",
      );
    if (!successorId) this.#tellWatchers(form, () => "Deleted");
    leaveTasks(store, formId);
    const descents = store.descents.by("form", formId);
    for (const { relationshipId } of descents) {
      store.descents.remove(relationshipId);
      store.given.remove(relationshipId);
    }
    settleMembersAbout(new ChatAccess(store, caller), formId);
    store.forms.remove(formId);
    for (const id of [formId, ...descents.flatMap(({ originIds }) => originIds)]) forgetDeleted(store, id);
    const templateName = store.templates.get(templateId)?.name;
    store.deletedForms.put({ formId, tenantId, templateId, templateName, title, successorId });
  }

  #openTemplate(templateId: string): Template {
    const template = this.access.store.templates.get(templateId);
    if (!template) throw new Refusal(400, "The template of this document is missing.");
    if (!this.#isOpen(template)) throw new Refusal(403, "You can't create documents of this template.");
    return template;
  }

  /** Partners start documents only where the owner of the template lets them. What was begun before still comes. */
  #isOpen(template: Template): boolean {
    const { store, caller } = this.access;
    const partnership = partnershipOf(store, caller.tenantId, template.tenantId);
    return template.tenantId === caller.tenantId || mayHaveBegun(caller.tenant, template, partnership);
  }

  /** Makes the changes that the editor made since the document was taken, as far as they are allowed. */
  #changeTags(
    form: Pick<Form, "tenantId" | "content">,
    taken: string[],
    tags: string[],
    present = form.content.tags,
  ): string[] {
    const { store, caller } = this.access;
    const allowed = new Map(
      authorizedTags(store, caller, form.content.templateId).map((tag) => [tag.tagId, tag]),
    );
    const left = present.filter((id) => tags.includes(id) || !taken.includes(id) || !allowed.has(id));
    const added = tags.flatMap((id) => (taken.includes(id) ? [] : (allowed.get(id) ?? [])));
    return added.reduce((result, tag) => withTag(this.access, form, tag, result), left);
  }

  /** Tells the tags that go with an edit. One that hides values goes only with somebody who may take it off. */
  #clearsOnEdit({ content }: Form, mayUnveil = (_tagId: string) => false): (tagId: string) => boolean {
    const { store } = this.access;
    const template = store.templates.get(content.templateId);
    const hiding = template ? hidingTags(template) : [];
    return (tagId) =>
      store.tags.get(tagId)?.clearOnEdit === true && (!hiding.includes(tagId) || mayUnveil(tagId));
  }

  /** Who has set each tag: the caller, where the document didn't have it. */
  #signTags(tags: string[], before?: Form): Form["taggedBy"] {
    const { userId } = this.access.caller;
    const added = tags.filter((tagId) => !before?.content.tags.includes(tagId));
    return { ...before?.taggedBy, ...Object.fromEntries(added.map((tagId) => [tagId, userId])) };
  }

  #store(form: Form, before?: Form, userId = this.access.caller.userId): Form {
    const { store, caller } = this.access;
    const { formId, tenantId, content } = form;
    const isEdit = content.lastChange !== before?.content.lastChange;
    const timestamp = isEdit ? content.lastChange : this.nextTime(formId);
    store.formVersions.put({ versionId: newId(), formId, tenantId, userId, timestamp, content });
    joinTask(store, caller.tenantId, form);
    return store.forms.put(form, before);
  }

  /** Notifies those who watch a document. @param newsFor says nothing to whoever mustn't know */
  #tellWatchers(form: Form, newsFor: (watcher: Watcher) => string): void {
    const { store, caller } = this.access;
    for (const userId of form.watchers.filter((userId) => userId !== caller.userId)) {
      const tenantId = companyWhere(store, userId, "view", form);
      const news = tenantId && newsFor({ userId, tenantId });
      if (news) notify(store, { userId, tenantId }, form, `${news} by ${caller.user.name}`);
    }
  }

  /** The same, and those who have a rule that the document meets. */
  #tellAll(form: Form, news: string): void {
    this.#tellWatchers(form, () => news);
    const { store, caller } = this.access;
    const tell = (watcher: Watcher) => notify(store, watcher, form, `${news} by ${caller.user.name}`);
    const told = new Set([caller.userId, ...form.watchers]);
    const { formId, content } = form;
    const isLong = content.data.length > MOST_VALUES;
    const rules = store.watchlistRules.each("template", content.templateId);
    // All users of all partners can have two hundred each.
    beginWith(store, rules, (rule) => {
      const { userId } = rule;
      if (told.has(userId)) return;
      if (isLong) store.afterCommit(() => withMetRule(this.access, { formId, userId }, tell));
      else if (isMet(store, rule, form)) tell(rule);
      else return;
      told.add(userId);
    });
  }

  /** The present time, later than a document's last version in any case. */
  nextTime(formId: string): string {
    return laterThan(this.access.store.formVersions.lastOrder("form", formId), this.present());
  }
}

/** What was made from a deleted document and others goes on to count it: its history stays as long as that does, unseen. */
function forgetDeleted({ forms, formVersions, descents }: Store, formId: string): void {
  const isCounted = descents.by("origin", formId).some(({ originIds }) => originIds.length > 1);
  if (!isCounted && !forms.includes(formId)) formVersions.removeOf(formId);
}

/**
 * The lock of a document after a device has given its copy back: the user still has it on the others. Without a name, all
 * are meant.
 */
export function givenBack(
  form: Form,
  userId: string,
  device?: string,
): Pick<Form, "lockedBy" | "takenAt" | "takenOn" | "takenUnder"> {
  const isOwn = form.lockedBy === userId && device;
  const others = isOwn ? (form.takenOn ?? []).filter((other) => other !== device) : [];
  if (others.length) return { takenOn: others };
  return { lockedBy: undefined, takenAt: undefined, takenOn: undefined, takenUnder: undefined };
}

function withArrival(
  arrivals: readonly Arrival[] = [],
  arrival: Beside["arrival"],
  lastChange: string,
): Arrival[] {
  const others = arrivals.filter(({ copyId }) => copyId !== arrival?.copyId);
  const all = [...(arrival ? [{ ...arrival, lastChange }] : []), ...others].slice(0, MOST_ARRIVALS);
  return all.map((each, at) => (at < MOST_CONTENTS ? each : { ...each, brought: undefined }));
}
