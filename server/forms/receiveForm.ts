import { createHash } from "node:crypto";
import { contentOf } from "../../src/base/entries/DocumentData.ts";
import { formulasChangedSince } from "../../src/base/templates/formulaTimes.ts";
import { isMongoObjectId } from "../../src/base/values/ids.ts";
import { isSameData } from "../../src/base/values/isSameData.ts";
import { Refusal } from "../base/Refusal.ts";
import { shortened } from "../base/shortened.ts";
import type { Joined } from "../contents/joinEdits.ts";
import { withOwnRows } from "../contents/ownRows.ts";
import { resultsOf } from "../contents/refreshDerived.ts";
import type { Arrival, Attachment, Form } from "../records/Form.ts";
import type { FormContent } from "../records/FormContent.ts";
import { type Given, givenContent } from "../store/Given.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import { tagsOn } from "../store/tagsOn.ts";
import { taskOf } from "../tasks/taskLinks.ts";
import { withoutLostNames } from "../templates/closeSettings.ts";
import { MOST_HERE } from "./askThread.ts";
import { countedIn } from "./attachmentsOf.ts";
import { contentFrom, type SentForm } from "./contentFrom.ts";
import type { FormAccess } from "./FormAccess.ts";
import type { Beside, FormWriter } from "./FormWriter.ts";
import { withLateNews } from "./followOrigins.ts";
import { successorOf } from "./handOn.ts";
import { type Basis, type Edit, joinedWithOthers, takenContent } from "./joinedWithOthers.ts";
import { titleBy } from "./nameForms.ts";
import { otherResults } from "./otherResults.ts";
import { filledKeys } from "./Sight.ts";
import { Succession } from "./Succession.ts";
import { arrivedAttachments, attachmentsAfter, mustFit, waitingFor } from "./sentAttachments.ts";
import { successorKeys } from "./successorKeys.ts";
import { tellOfClosed } from "./tellOfClosed.ts";
import { tellOfJoined } from "./tellOfJoined.ts";
import { tellOfStaying } from "./tellOfStaying.ts";
import { tieToOrigins } from "./tieToOrigins.ts";
import { seenDecisions } from "./unseenDecisions.ts";
import { catchUp } from "./updateFollowers.ts";
import { mustSeeFiles } from "./VisibleFiles.ts";
import { tagsKeptAway } from "./withTag.ts";
import { workOut } from "./workOut.ts";

/** To work out the results of longer documents would keep others waiting: they follow with the next change. */
const MOST_RENEWED = 5000;

/** The device makes a new document of its copy then. */
const GONE = 410;

const EARLIEST = new Date(0).toISOString();

const SENT_BEFORE =
  "You have sent this copy before, and the document has changed since. Enter what is still missing in its latest version.";

/** What has become of a submission. */
interface Received {
  form: Form;
  /** What isn't stored as it was sent, and why: a line each. */
  remarks: string[];
}

/** Stores a document that was made on a device. */
export function receiveNewForm(writer: FormWriter, sent: SentForm): Received {
  const { access } = writer;
  recallTemplate(access.store, sent.templateId);
  const stored = storedAs(access, sent);
  if (stored) {
    if (!arrivalOf(access, stored, sent)) throw new Refusal(409);
    // When it was made on its device says nothing of the server's versions.
    return receiveChangedForm(writer, stored.formId, { ...sent, lastChange: EARLIEST });
  }

  const made = givenTo(access, sent);
  const { succession, given } = successionFor(access, sent, made);
  const checked = checkedContent(access, sent, { given: made });
  const whole = given
    ? access.caller.byOwnClock(() => {
        const complete = withGiven(access, checked, given, Object.keys(succession.taggedBy));
        return withLateNews(access.store, complete, succession, given);
      })
    : checked;
  const beside = {
    attachments: arrivedAttachments(access.store, access.caller.user, sent.attachments),
    arrival: arrivalFrom(access, sent, { isWhole: true, isOrigin: true }),
    withheld: given?.withheld && { [access.caller.userId]: given.withheld },
  };
  const coming = succession.attachmentsFor(whole);
  const attachments = [...coming, ...beside.attachments];
  const attached = coming.flatMap(({ keys }) => keys);
  const content = withPresentResults(access, whole, { ...sent, attachments }, attached);
  const remarks = otherResults(access, whole, content, attachments);
  const created = succession.create(writer, content, idFor(access, sent), beside);
  succession.removeForerunners(writer);
  tellOfStaying(access, created);
  tieToOrigins(access, created, sent.relationshipId);
  const keptAway = tagsKeptAway(access, created, sent.tags ?? []);
  return { form: catchUp(writer, created), remarks: [...remarks, ...keptAway] };
}

/** Stores what an editor has made of a document. A device that names itself gives back only its own copy. */
export function receiveChangedForm(
  writer: FormWriter,
  formId: string,
  sent: SentForm,
  device?: string,
): Received {
  const { access } = writer;
  const { store, caller } = access;
  const known = store.forms.get(formId) ?? goingOnAs(access, formId, sent);
  if (!known && writer.mayBegin(sent.templateId))
    throw new Refusal(GONE, "This document doesn't exist any more. Submit again to create it anew.");
  const form = known ?? access.get(formId);
  const earlier = arrivalOf(access, form, sent);
  const bringsFiles = sent.attachments?.some(({ fileId }) => waitingFor(store, caller.user, fileId));
  const isSame = !bringsFiles && earlier !== undefined && earlier.digest === digestOf(sent);
  const isLatest = earlier?.lastChange === form.content.lastChange && earlier.hasWritten !== false;
  const repeats = isLatest ? earlier : undefined;
  const may = repeats
    ? access.mayWriteAgain(form, repeats)
    : !isSame && access.may("edit", access.checked(form, "view"));
  // What has arrived is confirmed, whatever its user may still do.
  if (isSame && !may) return { form: lackingOthers(form, sent), remarks: [] };
  if (!may) throw new Refusal(403, whyTakenAway(access, form));
  if (!isSame) access.mustBeFree(form);

  const sentBefore = earlier && stillCounting(earlier, sent);
  const basis = basisOf(form, sent, sentBefore);
  const isAgain = isSame && sentBefore !== undefined;
  return receiveEdit(writer, form, sent, { basis, device, sentBefore, isAgain, repeats });
}

/** A document that is exchanged with a partner may be on the other side by now. Partners aren't told of each other. */
function whyTakenAway({ store, caller }: FormAccess, { tenantId, link }: Form): string {
  const otherSide = caller.tenantId === tenantId ? link?.partnerId : tenantId;
  const holder = link?.holderId === otherSide && store.tenants.get(otherSide ?? "");
  if (holder)
    return `You may no longer edit this document: it is with ${holder.name} now. Your changes stay on this device.`;
  return "You may no longer edit this document. Your changes stay on this device: ask for the right to edit it, and submit them again.";
}

/** What a copy has brought before, unless its device has taken the document anew since: then that is no change any more. */
function stillCounting(earlier: Arrival, sent: SentForm): Arrival | undefined {
  // An attempt that was held up on the line must not undo the one that overtook it.
  if (sent.sentAt !== undefined && sent.sentAt < earlier.sentAt) throw new Refusal(409);
  return isBefore(earlier, sent) ? undefined : earlier;
}

/** The state of the document that an editor has changed. */
function basisOf({ content }: Form, sent: SentForm, sentBefore?: Arrival): Basis {
  const broughtBy = sentBefore?.brought && sentBefore.copyId;
  if (sentBefore && !sentBefore.isWhole && !broughtBy) throw new Refusal(409, SENT_BEFORE);
  const { lastChange } = sentBefore ?? sent;
  return { broughtBy, lastChange, isOutdated: broughtBy !== undefined || isBefore({ lastChange }, content) };
}

/**
 * What has taken a document's place meanwhile, with its history: there, the state is known that a copy was made from. Whoever
 * can't send one to another successor learns where to go on.
 */
function goingOnAs(access: FormAccess, formId: string, sent: SentForm): Form | undefined {
  const successor = access.store.forms.get(successorOf(access.store, formId));
  if (!successor) return undefined;
  const { templateId, title } = successor.content;
  if (templateId === sent.templateId && takenContent(access.store, successor, sent)) return successor;
  if (!access.may("view", successor)) return undefined;
  const where = `This document was replaced by "${shortened(title)}".`;
  throw new Refusal(409, `${where} Your changes stay on this device: enter them there.`);
}

interface Attempt {
  basis: Basis;
  device?: string;
  /** What the copy has brought already. */
  sentBefore?: Arrival;
  /** It comes as it was then. */
  isAgain: boolean;
  /** The copy's last attempt, if nobody else has written the document since. */
  repeats?: Arrival;
}

/** Stores an editor's changes, beside those that the document has got meanwhile. */
function receiveEdit(
  writer: FormWriter,
  form: Form,
  sent: SentForm,
  { basis, device, sentBefore, isAgain, repeats }: Attempt,
): Received {
  const { access } = writer;
  const { store, caller } = access;
  const { isOutdated, lastChange } = basis;
  const taken = takenContent(store, form, basis);
  if (isOutdated && !taken) throw new Refusal(409);
  const before = taken ?? form.content;
  const changed = changedContent(access, form, sent, before);
  const own = isOutdated ? withRowsOf(access, form, changed, { before, copyId: sent.id }) : changed;
  const { content: joined, staying } = joinedUnlessContested(access, form, sent, { own, before, basis });
  const isAlone = joined === own;
  const edit = { own, joined, isOutdated };
  const attachments = attachmentsAfter(store, caller.user, form, sent.attachments, edit);
  const counted = countedIn({ ...form, attachments, content: joined }, access);
  // Its pages have counted what was there when the editor took it, and what the editor has attached on them.
  const isEarlier = (time: string) => time <= before.lastChange || time <= (form.takenAt ?? "");
  const sentIds = new Set(sent.attachments?.map(({ attachmentId }) => attachmentId));
  const isKnown = ({ attachmentId, owner, createdAt, deletedAt = "" }: Attachment) =>
    isAlone &&
    isEarlier(deletedAt) &&
    (isEarlier(createdAt) || (owner === caller.userId && sentIds.has(attachmentId)));
  const attached = counted.flatMap((each) => (isKnown(each) ? [] : each.keys));
  const content = withPresentResults(access, joined, { ...sent, attachments: counted }, attached);

  const results = otherResults(access, joined, content, counted);
  const { tags: formerTags } = sentBefore ?? before;
  const { tags, undecided } = seenDecisions(access, form, changed.tags, {
    tags: formerTags,
    isOutdated: !isAlone || results.length > 0,
    attachedAt: sent.attachedAt,
  });
  const remarksOn = (after: Form) => {
    const added = tags.filter((tagId) => !before.tags.includes(tagId));
    return [...staying, ...results, ...undecided, ...tagsKeptAway(access, after, added)];
  };
  const isUnchanged = () =>
    isSameWork(changed, before) &&
    isSameWork(content, form.content) &&
    isSameData(attachments, form.attachments);
  if (isAgain || isUnchanged()) {
    const known = sentBefore ?? { takenAt: form.takenAt, isWhole: true, hasWritten: false };
    const arrival = arrivalFrom(access, sent, { ...known, tags });
    const origin = { tags: formerTags, device, arrival, lastChange, isAgain };
    const returned = writer.takeBack(form, { ...changed, tags }, origin);
    return { form: lackingOthers(returned, basis.broughtBy ? sent : basis), remarks: remarksOn(returned) };
  }

  const arrival = arrivalFrom(access, sent, {
    takenAt: repeats?.takenAt ?? form.takenAt,
    isOrigin: repeats?.isOrigin,
    tags,
    ...(isAlone ? { isWhole: true } : { brought: own }),
  });
  const origin = { tags: formerTags, device, arrival, repeats };
  const stored = writer.update(form, { ...content, tags }, attachments, origin);
  const seen = tagsOn(store, stored, caller.tenantId).map(({ tagId }) => tagId);
  const isWhole = isAlone && isSameData(seen, own.tags);
  return { form: isWhole ? stored : lackingOthers(stored, sent), remarks: remarksOn(stored) };
}

/** An editor's state, whose new rows are its own: others may have begun the same ones. */
function withRowsOf(
  { store, caller }: FormAccess,
  form: Form,
  changed: FormContent,
  { before, copyId }: { before: FormContent; copyId?: string },
): FormContent {
  const template = store.templates.get(changed.templateId);
  // Files that others have attached since say nothing of the editor's rows.
  const attachments = form.attachments.filter(
    ({ owner, createdAt }) => owner === caller.userId || isBefore({ lastChange: createdAt }, before),
  );
  return template ? withOwnRows(changed, { before, attachments }, template, copyId) : changed;
}

/** An editor's state with what others have changed meanwhile. Where both have changed one field, the editor decides first. */
function joinedUnlessContested(access: FormAccess, form: Form, { overrules }: SentForm, edit: Edit): Joined {
  const joining = joinedWithOthers(access, form, edit);
  const { lastChange } = form.content;
  if (joining.contested && overrules !== lastChange)
    throw new Refusal(409, joining.contested, { lastChange });
  tellOfJoined(access, form, joining, edit.basis.lastChange);
  return joining;
}

/** Whether an editor has left all as it was. What was hidden from them may have come back in another order. */
function isSameWork(content: FormContent, before: FormContent): boolean {
  const [facts, former] = [content, before].map(
    ({ title, sortDate, parentIds, taskEventId = "", rowNames = {}, data, files }) => {
      return { title, sortDate, parentIds, taskEventId, rowNames, count: [data.length, files.length] };
    },
  );
  if (!isSameData(facts, former)) return false;
  const valuesOf = ({ data, files }: FormContent) => [
    ...data.map(({ k, v }) => JSON.stringify([k, v])),
    ...files.map(({ key, property = "src", fileId }) => JSON.stringify([key, property, fileId])),
  ];
  const values = new Set(valuesOf(before));
  return valuesOf(content).every((value) => values.has(value));
}

/** The document as a device may take it that lacks what others have changed: not for the latest, should it send again. */
function lackingOthers(form: Form, { lastChange = "" }: Pick<SentForm, "lastChange">): Form {
  return { ...form, content: { ...form.content, lastChange } };
}

/** A device that names no time has the earliest state. */
function isBefore(one: { lastChange?: string }, other: { lastChange?: string }): boolean {
  const [first, second] = [one, other].map(({ lastChange = "" }) => Date.parse(lastChange) || 0);
  return first < second;
}

function arrivalOf({ caller }: FormAccess, { arrivals }: Form, { id }: SentForm): Arrival | undefined {
  return arrivals?.find(({ copyId, userId }) => copyId === id && userId === caller.userId);
}

/** What takes the place of documents has all that they held, also what its maker wasn't given, or may not change. */
function withGiven(access: FormAccess, content: FormContent, given: Given, tags: string[]): FormContent {
  const filled = new Set(filledKeys(given));
  const { withheld = [] } = given;
  // The device doesn't know the names of rows in which all is hidden.
  const named = { ...content, rowNames: { ...given.rowNames, ...content.rowNames } };
  const restriction = access.restrictionUnder(content.templateId, tags);
  return restriction.protect(named, given, withheld, (key) => filled.has(key));
}

/**
 * Its `sortDate` says when a document was made from others: one that somebody has changed since, or is editing, stays, or the
 * change would be lost. So does one that isn't all open, where nobody has handed on what is hidden or locked. What was hidden
 * comes along only where all give way.
 */
function successionFor(
  access: FormAccess,
  { templateId, replaceFormIds = [], sortDate, relationshipId = "" }: SentForm,
  made: Given | undefined,
): { succession: Succession; given?: Given } {
  const { store } = access;
  // Something else can be sent in its place.
  const isMeant = made?.templateId === templateId && isSameData(made.replaceFormIds, replaceFormIds);
  const given = isMeant && replaceFormIds.length ? made : undefined;
  const forerunners = [...new Set(replaceFormIds)].flatMap((formId) => store.forms.get(formId) ?? []);
  const isOpen = (form: Form) => {
    const restriction = access.restrictionOf(form);
    return filledKeys(form.content).every((key) => restriction.isOpen(key));
  };
  const canFollow = given !== undefined && store.forms.lengthOf(replaceFormIds) <= MOST_HERE;
  const holdsMore = (form: Form) =>
    form.lockedBy !== undefined ||
    hasChanged(store, form, sortDate, canFollow) ||
    (given ? !given.withheld : !isOpen(form));
  const { targetId } = store.descents.get(relationshipId) ?? {};
  const keysOf = successorKeys(store, templateId, targetId, given?.fieldMap);
  const replacing = { keysOf, groups: given?.groups, holdsMore };
  const succession = new Succession(access, templateId, forerunners, replacing);
  const isWhole = !given?.withheld?.length || given.replaceFormIds?.every((id) => succession.replaces(id));
  return isWhole ? { succession, given } : { succession: new Succession(access, templateId, []) };
}

/**
 * Whether a document holds something else than at some time. Tags and talks are handed on as they are now.
 * @param canFollow whether what has come into it from its origins is handed on, too
 */
function hasChanged(
  { forms, formVersions }: Store,
  { formId, content }: Form,
  since = "",
  canFollow = false,
): boolean {
  if (!(Date.parse(formVersions.lastOrder("form", formId) ?? "") > Date.parse(since))) return false;
  const before = formVersions.last("form", formId, { upTo: new Date(since).toISOString() })?.content;
  const isAsEdited = before?.lastChange === content.lastChange;
  return !isAsEdited || !(canFollow || forms.longData.hasSameFields(before, content));
}

/** With the first document that was begun before its template was deleted, the template comes back, hidden. */
function recallTemplate(store: Store, templateId: string): void {
  const deleted = store.deletedTemplates.get(templateId);
  if (!deleted) return;
  store.deletedTemplates.remove(templateId);
  store.templates.put(withoutLostNames(store, deleted));
}

function idFor({ store }: FormAccess, { formId }: SentForm): string {
  return isMongoObjectId(formId) && !store.deletedForms.get(formId) ? formId : newId();
}

function digestOf({ data, files = [], tags, title, parentIds, taskEventId }: SentForm): string {
  const media = files.map(({ key, property, fileId }) => [key, property, fileId]);
  const content = [data, media, tags, title, parentIds, taskEventId];
  return createHash("sha256").update(JSON.stringify(content)).digest("base64");
}

/** A document that comes under a local id is recognized by its `creatorUUID` alone. */
function storedAs({ store, caller }: FormAccess, { formId, creatorUUID }: SentForm): Form | undefined {
  const namesakes = creatorUUID ? store.forms.by("creator", creatorUUID) : [];
  return store.forms.get(formId ?? "") ?? namesakes.find((form) => form.tenantId === caller.tenantId);
}

/** What was sent, with all that its sender can't decide or was never given. */
function changedContent(access: FormAccess, form: Form, sent: SentForm, before: FormContent): FormContent {
  const { templateId, creatorUUID, divs, begunWith } = form.content;
  if (sent.templateId !== templateId) throw new Refusal(400, "A document keeps its template.");
  // The dividers say who may see the document. A partner's people edit it, too.
  const checked = checkedContent(access, sent, {
    present: form.content,
    before,
    pasted: form.pasted?.[access.caller.userId],
  });
  // Whoever sends no names has left the rows at their places.
  const rowNames = { ...before.rowNames, ...checked.rowNames };
  const content: FormContent = { ...checked, rowNames, creatorUUID, divs, begunWith };
  const { userId, tenantId } = access.caller;
  const task = taskOf(access.store, form.content);
  if (task && task.tenantId !== tenantId) content.taskEventId = task.id; // this editor doesn't know it
  const hidden = access.restrictionUnder(templateId, before.tags).withheldKeysOf(before);
  const withheld = [...hidden, ...(form.withheld?.[userId] ?? [])];
  const whole = access.restrictionOf(form).protect(content, before, withheld);
  tellOfClosed(access, form, content, whole);
  return whole;
}

/**
 * Documents get parents, and lose none: whoever has one open may not know all of them. A new one that a partner has taken
 * back meanwhile is left out: refusing it would hold the document for ever.
 */
function checkedContent(
  access: FormAccess,
  sent: SentForm,
  {
    present,
    before,
    given = present,
    pasted = [],
  }: Partial<Record<"present" | "before" | "given", FormContent>> & { pasted?: string[] },
): FormContent {
  const content = contentFrom({ sortDate: present?.sortDate, ...sent });
  mustFit(access.store, content, sent.attachments);
  const held = [...(given?.files ?? []), ...pasted.map((fileId) => ({ fileId }))];
  if (content.files.length) mustSeeFiles(access, content.files, held);
  const parentIds = present?.parentIds ?? [];
  const knownIds = new Set([...parentIds, ...(before?.parentIds ?? [])]);
  const sentIds = content.parentIds.map((formId) =>
    knownIds.has(formId) ? formId : successorOf(access.store, formId),
  );
  const added = [...new Set(sentIds)].filter((formId) => !knownIds.has(formId));
  return {
    ...content,
    proposedNames: given?.proposedNames,
    parentIds: [...parentIds, ...access.withoutWithheld(added)],
  };
}

/** What the server has put into a document that its sender has had made. */
function givenTo({ store, caller }: FormAccess, { relationshipId = "" }: SentForm): Given | undefined {
  const isOwn = store.descents.get(relationshipId)?.tenantId === caller.tenantId;
  return isOwn ? givenContent(store, relationshipId) : undefined;
}

/**
 * Works out anew what a device has worked out by an older template, or without all attachments. That template may have had no
 * title.
 * @param attached the keys of those that the device may not know, or knows in other rows
 */
function withPresentResults(
  access: FormAccess,
  content: FormContent,
  { templateChange, attachments }: Pick<SentForm, "templateChange" | "attachments">,
  attached: readonly string[],
): FormContent {
  const template = access.store.templates.get(content.templateId);
  if (!template || content.data.length > MOST_RENEWED) return content;
  const formulas = templateChange ? formulasChangedSince(template, templateChange) : [];
  const targets = [...formulas, ...resultsOf([...formulas, ...attached], template)];
  if (!targets.length) return content.title ? content : { ...content, title: titleBy(template, content) };
  // Without the ids of new attachments: each attempt gives them others, and the thread would be asked for ever.
  const document = contentOf({ ...content, attachments });
  const [worked] = workOut(access, template, {
    documents: [document],
    targets,
    news: { formulas, values: attached },
  });
  return { ...content, ...worked };
}

/** What is remembered of a copy, if its device names it. */
function arrivalFrom({ caller }: FormAccess, sent: SentForm, more: Partial<Arrival>): Beside["arrival"] {
  const { id, sentAt = 0, tags = [] } = sent;
  return id
    ? { tags, ...more, copyId: id, userId: caller.userId, sentAt, digest: digestOf(sent) }
    : undefined;
}
