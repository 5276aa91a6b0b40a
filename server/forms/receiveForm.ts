import { createHash } from "node:crypto";
import { formulasChangedSince } from "../../src/base/templates/formulaTimes.ts";
import { isMongoObjectId } from "../../src/base/values/ids.ts";
import { isSameData } from "../../src/base/values/isSameData.ts";
import { shortened, withoutLostNames } from "../admin/references.ts";
import type { FormContent } from "../contents/FormContent.ts";
import { withOwnRows } from "../contents/ownRows.ts";
import { resultsOf } from "../contents/refreshDerived.ts";
import { mustSeeFiles } from "../files/VisibleFiles.ts";
import { Refusal } from "../http/Refusal.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import { taskOf } from "../tasks/taskLinks.ts";
import { countedIn } from "./attachmentsOf.ts";
import { contentFrom, copyFrom, type SentForm } from "./contentFrom.ts";
import { type Given, givenContent, tieToOrigins } from "./Descent.ts";
import type { Arrival, Attachment, Form, LastWrite } from "./Form.ts";
import type { FormAccess } from "./FormAccess.ts";
import type { Beside, FormWriter } from "./FormWriter.ts";
import { catchUp, updateFollowers } from "./followOrigins.ts";
import { successorOf } from "./handOn.ts";
import { type Basis, contentOf, joinedWithOthers } from "./joinedWithOthers.ts";
import { filledKeys } from "./Sight.ts";
import { Succession } from "./Succession.ts";
import { attachmentsWith, type Edit } from "./sentAttachments.ts";
import { successorKeys } from "./successorKeys.ts";
import { tagsOn } from "./tagsOn.ts";
import { tellOfClosed } from "./tellOfClosed.ts";
import { tellOfJoined } from "./tellOfJoined.ts";
import { tellOfStaying } from "./tellOfStaying.ts";
import { workOut } from "./workOut.ts";

/** To work out the results of longer documents would keep others waiting: they follow when somebody edits them. */
const MOST_RENEWED = 5000;

const EARLIEST = new Date(0).toISOString();

const SENT_BEFORE =
  "You have sent this copy before, and the document has changed since. Enter what is still missing in its latest version.";

const TAKEN_AWAY =
  "You may no longer edit this document. Your changes stay on this device: ask for the right to edit it, and submit them again.";

/** Stores a document that was made on a device. */
export function receiveNewForm(writer: FormWriter, sent: SentForm): Form {
  const { access } = writer;
  recallTemplate(access.store, sent.templateId);
  const known = knownAs(access, sent);
  if (known) {
    const isLast = isRepeated(access, known, sent);
    if (!isLast && !arrivalOf(access, known, sent)) throw new Refusal(409);
    // When it was made on its device says nothing of the server's versions. It has none that holds others' changes, too.
    const lastChange = isLast && !known.lastWrite.brought ? known.content.lastChange : EARLIEST;
    return receiveChangedForm(writer, known.formId, { ...sent, lastChange });
  }

  const { succession, given } = successionFor(access, sent);
  const checked = checkedContent(access, sent);
  const whole = given ? withGiven(access, checked, given, Object.keys(succession.taggedBy)) : checked;
  const withheld = given?.withheld && { [access.caller.userId]: given.withheld };
  const beside = { ...arrivingWith(access, sent, { isOrigin: true }), withheld };
  const coming = succession.attachmentsFor(whole);
  const attachments = [...coming, ...beside.attachments];
  const attached = coming.flatMap(({ keys }) => keys);
  const content = withPresentResults(access, whole, { ...sent, attachments }, attached);
  const created = succession.create(writer, content, idFor(access, sent), beside);
  succession.removeForerunners(writer);
  tellOfStaying(access, created);
  tieToOrigins(access, created, sent.relationshipId);
  return passedOn(writer, catchUp(writer, created));
}

/** Stores what an editor has made of a document. A device that names itself gives back only its own copy. */
export function receiveChangedForm(
  writer: FormWriter,
  formId: string,
  sent: SentForm,
  device?: string,
): Form {
  const { access } = writer;
  const stored = access.store.forms.get(formId) ?? goingOnAs(access, formId, sent);
  if (stored && isRepeated(access, stored, sent)) return receiveAgain(writer, stored, sent, device);
  const earlier = stored && arrivalOf(access, stored, sent);
  if (stored && earlier?.digest && earlier.digest === digestOf(sent))
    return lackingOthers(access.checked(stored, "view"), sent);

  if (!access.may("edit", access.checked(stored, "view"))) throw new Refusal(403, TAKEN_AWAY);
  const form = access.checked(stored, "edit");
  if (form.lockedBy && form.lockedBy !== access.caller.userId) throw new Refusal(423);
  if (earlier) mustBeLatest(earlier, sent);
  // The answer to the last attempt got lost: what the copy brought then is no change any more.
  const hasBrought = earlier !== undefined && isBefore(sent, earlier);
  if (hasBrought && !earlier.isWhole) throw new Refusal(409, SENT_BEFORE);
  const { lastChange } = hasBrought ? earlier : sent;
  const basis = { lastChange, isOutdated: isBefore({ lastChange }, form.content) };
  return receiveEdit(writer, form, sent, { basis, device, tags: hasBrought ? earlier.tags : undefined });
}

/**
 * What has taken a document's place meanwhile, with its history: there, the state is known that a copy was made from. Whoever
 * can't send one to another successor learns where to go on.
 */
function goingOnAs(access: FormAccess, formId: string, sent: SentForm): Form | undefined {
  const successor = access.store.forms.get(successorOf(access.store, formId));
  if (!successor) return undefined;
  const { templateId, title } = successor.content;
  if (templateId === sent.templateId && contentOf(access.store, successor, sent)) return successor;
  if (!access.may("view", successor)) return undefined;
  const where = `This document was replaced by "${shortened(title)}".`;
  throw new Refusal(409, `${where} Your changes stay on this device: enter them there.`);
}

interface Attempt {
  basis: Basis;
  device?: string;
  /** The tags that the copy had before, if not all of that document. */
  tags?: string[];
  repeats?: LastWrite;
}

/** Stores an editor's changes, beside those that the document has got meanwhile. */
function receiveEdit(
  writer: FormWriter,
  form: Form,
  sent: SentForm,
  { basis, device, repeats, tags = repeats?.tags }: Attempt,
): Form {
  const { access } = writer;
  const known = contentOf(access.store, form, basis);
  if (basis.isOutdated && !known) throw new Refusal(409);
  const before = known ?? form.content;
  const changed = changedContent(access, form, sent, before);
  const template = access.store.templates.get(sent.templateId);
  // Files that others have attached since say nothing of the editor's rows.
  const knownFiles = form.attachments.filter(
    ({ owner, createdAt }) => owner === access.caller.userId || isBefore({ lastChange: createdAt }, before),
  );
  const own =
    basis.isOutdated && template
      ? withOwnRows(changed, { before, attachments: knownFiles }, template, sent.id)
      : changed;
  const joining = joinedWithOthers(access, form, { own, before, basis });
  const joined = joining.content;
  tellOfJoined(access, form, joining, basis.lastChange);
  const { attachments, lastWrite } = arrivingWith(access, sent, {
    isOrigin: repeats?.isOrigin === true,
    stored: form.attachments,
    edit: { contents: { sent: own, stored: form.content, joined }, isOutdated: basis.isOutdated },
  });
  const isKnown = ({ createdAt, deletedAt = "" }: Attachment) =>
    joined === own && createdAt <= before.lastChange && deletedAt <= before.lastChange;
  const counted = countedIn({ ...form, attachments, content: joined }, access);
  const attached = counted.flatMap((each) => (isKnown(each) ? [] : each.keys));
  const content = withPresentResults(access, joined, { ...sent, attachments: counted }, attached);
  if (lastWrite) lastWrite.takenAt = repeats?.takenAt ?? form.takenAt;
  if (lastWrite && joined !== own) lastWrite.brought = own;
  const origin = { tags: tags ?? before.tags, device, repeats };
  const stored = writer.update(form, content, { attachments, lastWrite }, origin);
  const latest = passedOn(writer, stored);
  const seen = tagsOn(access.store, stored, access.caller.tenantId).map(({ tagId }) => tagId);
  const isWhole = joined === own && isSameData(seen, own.tags);
  return isWhole ? latest : lackingOthers(latest, sent);
}

/** The document as a device may take it that lacks what others have changed: not for the latest, should it send again. */
function lackingOthers(form: Form, { lastChange = "" }: SentForm): Form {
  return { ...form, content: { ...form.content, lastChange } };
}

function isBefore(one: { lastChange?: string }, other: { lastChange: string }): boolean {
  return !(Date.parse(one.lastChange ?? "") >= Date.parse(other.lastChange));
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
 * Its `sortDate` says when a document was made from others: one that has changed since, or is being edited, stays, or the change
 * would be lost. So does one that isn't all open, where nobody has handed on what is hidden or locked. What was hidden comes
 * along only where all give way.
 */
function successionFor(access: FormAccess, sent: SentForm): { succession: Succession; given?: Given } {
  const { store } = access;
  const { templateId, replaceFormIds, sortDate, relationshipId = "" } = sent;
  const given = givenSuccessor(access, sent);
  const forerunners = [...new Set(replaceFormIds)].flatMap((formId) => store.forms.get(formId) ?? []);
  const isOpen = (form: Form) => {
    const restriction = access.restrictionOf(form);
    return filledKeys(form.content).every((key) => restriction.isOpen(key));
  };
  const holdsMore = (form: Form) =>
    given?.givesWay === false ||
    form.lockedBy !== undefined ||
    hasChanged(store, form, sortDate) ||
    (!given?.withheld && !isOpen(form));
  const { targetId } = store.descents.get(relationshipId) ?? {};
  const keysOf = successorKeys(store, templateId, targetId, given?.fieldMap);
  const replacing = { keysOf, groups: given?.groups, holdsMore };
  const succession = new Succession(access, templateId, forerunners, replacing);
  const isWhole = !given?.withheld?.length || given.replaceFormIds?.every((id) => succession.replaces(id));
  return isWhole ? { succession, given } : { succession: new Succession(access, templateId, []) };
}

/** Whether a document holds something else than at some time. Tags and talks are handed on as they are now. */
function hasChanged({ formVersions }: Store, { formId, content }: Form, since = ""): boolean {
  if (!(Date.parse(formVersions.lastOrder("form", formId) ?? "") > Date.parse(since))) return false;
  const before = formVersions.last("form", formId, { upTo: new Date(since).toISOString() })?.content;
  const held = ({ lastChange, data, files }: FormContent) => [lastChange, data, files];
  return !before || !isSameData(held(before), held(content));
}

/** What the server has put into the successor of the same documents; nothing where something else is sent in its place. */
function givenSuccessor(access: FormAccess, sent: SentForm): Given | undefined {
  const { templateId, replaceFormIds = [] } = sent;
  const given = replaceFormIds.length ? givenTo(access, sent) : undefined;
  const isMeant = given?.templateId === templateId && isSameData(given.replaceFormIds, replaceFormIds);
  return isMeant ? given : undefined;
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

type Repeated = Form & { lastWrite: LastWrite };

/** Whether the copy that wrote the document last comes again. */
function isRepeated({ caller }: FormAccess, form: Form, sent: SentForm): form is Repeated {
  return form.lastWrite?.userId === caller.userId && form.lastWrite.copyId === copyFrom(sent)?.copyId;
}

function receiveAgain(writer: FormWriter, form: Repeated, sent: SentForm, device?: string): Form {
  const { access } = writer;
  const { isOrigin, digest, brought } = form.lastWrite;
  const isSame = isUnchanged(digest, sent);
  if (!access.mayWriteAgain(form, isOrigin, isSame)) throw new Refusal(403, TAKEN_AWAY);
  const isTaken = form.lockedBy !== undefined && form.lockedBy !== access.caller.userId;
  if (!isSame && (isTaken || access.isLockedByTag(form))) throw new Refusal(423);
  mustBeLatest(form.lastWrite, sent);
  const isBrought = brought !== undefined;
  const basis = { isBrought, lastChange: form.content.lastChange, isOutdated: isBrought };
  return receiveEdit(writer, form, sent, { basis, device, repeats: form.lastWrite });
}

/** An attempt that was held up on the line must not undo the one that overtook it. */
function mustBeLatest({ sentAt }: Pick<Arrival, "sentAt">, sent: SentForm): void {
  if (sent.sentAt !== undefined && sent.sentAt < sentAt) throw new Refusal(409);
}

/** Documents that were stored by an earlier version have no digest. */
function isUnchanged(digest: string | undefined, sent: SentForm): boolean {
  return digest === undefined || digest === digestOf(sent);
}

function digestOf({ data, files = [], tags, title, parentIds, taskEventId }: SentForm): string {
  const media = files.map(({ key, property, fileId }) => [key, property, fileId]);
  const content = [data, media, tags, title, parentIds, taskEventId];
  return createHash("sha256").update(JSON.stringify(content)).digest("base64");
}

/** A document that comes under a local id is recognized by its `creatorUUID` alone. */
function knownAs({ store, caller }: FormAccess, { formId, creatorUUID }: SentForm): Form | undefined {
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
  const clearedBy = sent.clearedBy || form.content.clearedBy || form.content.lastChange;
  const content: FormContent = { ...checked, rowNames, creatorUUID, divs, begunWith, clearedBy };
  const { userId, tenantId } = access.caller;
  const task = taskOf(access.store, form.content);
  if (task && task.tenantId !== tenantId) content.taskEventId = task.id; // this editor doesn't know it
  const hidden = access.restrictionUnder(templateId, before.tags).hiddenKeysOf(before);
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
  { present, before, pasted = [] }: { present?: FormContent; before?: FormContent; pasted?: string[] } = {},
): FormContent {
  const content = contentFrom({ sortDate: present?.sortDate, ...sent });
  const given = present ?? givenTo(access, sent);
  const known = [...(given?.files ?? []), ...pasted.map((fileId) => ({ fileId }))];
  if (content.files.length) mustSeeFiles(access, content.files, known);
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
 * Works out anew what a device has worked out by an older template, or without all attachments.
 * @param attached the keys of those that the device may not know, or knows in other rows
 */
function withPresentResults(
  access: FormAccess,
  content: FormContent,
  { templateChange, attachments }: Pick<SentForm, "templateChange" | "attachments">,
  attached: readonly string[] = [],
): FormContent {
  const template = access.store.templates.get(content.templateId);
  if (!template || content.data.length > MOST_RENEWED) return content;
  const renewed = templateChange ? formulasChangedSince(template, templateChange) : [];
  const targets = [...renewed, ...resultsOf([...renewed, ...attached], template)];
  if (!targets.length) return content;
  const { data, files, begunWith, calculated, rowNames } = content;
  const document = { data, files, attachments, begunWith, calculated, rowNames };
  const [worked] = workOut(access, template, { documents: [document], targets });
  return { ...content, ...worked };
}

function passedOn(writer: FormWriter, form: Form): Form {
  updateFollowers(writer, form);
  return form;
}

function arrivingWith(
  { store, caller: { user, userId } }: FormAccess,
  sent: SentForm,
  { isOrigin, stored = [], edit }: Pick<LastWrite, "isOrigin"> & { stored?: Attachment[]; edit?: Edit },
): Beside & Pick<Form, "attachments"> {
  const copy = copyFrom(sent);
  return {
    attachments: attachmentsWith(store, stored, sent, user, edit),
    lastWrite: copy && { ...copy, userId, tags: sent.tags ?? [], isOrigin, digest: digestOf(sent) },
  };
}
