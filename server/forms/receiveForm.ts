import { createHash } from "node:crypto";
import type { Static } from "typebox";
import { isMongoObjectId } from "../../src/base/values/ids.ts";
import { withoutLostNames } from "../admin/references.ts";
import { mustSeeFiles } from "../files/VisibleFiles.ts";
import { Refusal } from "../http/Refusal.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import { taskOf } from "../tasks/taskLinks.ts";
import { contentFrom, copyFrom, type SentForm, type sentAttachment } from "./contentFrom.ts";
import { tieToOrigins } from "./Descent.ts";
import type { Attachment, Form, FormContent, LastWrite } from "./Form.ts";
import type { FormAccess } from "./FormAccess.ts";
import type { Beside, FormWriter } from "./FormWriter.ts";
import { catchUp, editedContent, updateFollowers } from "./followOrigins.ts";
import { joinEdits } from "./joinEdits.ts";
import { Succession } from "./Succession.ts";
import { tellOfClosed } from "./tellOfClosed.ts";

/** To put together more values than that would keep others waiting. */
const MOST_JOINED = 20_000;

/** Stores a document that was made on a device. */
export function receiveNewForm(writer: FormWriter, sent: SentForm): Form {
  const { access } = writer;
  recallTemplate(access.store, sent.templateId);
  const known = knownAs(access, sent);
  if (known && !isRepeated(access, known, sent)) throw new Refusal(409);
  if (known) return receiveAgain(writer, known, sent);

  const content = checkedContent(access, sent);
  const succession = new Succession(access, content.templateId, forerunnersOf(access, sent));
  const beside = arrivingWith(access, sent, [], true);
  const created = succession.create(writer, content, idFor(access, sent), beside);
  succession.removeForerunners(writer);
  tieToOrigins(access, created, sent.relationshipId);
  return passedOn(writer, catchUp(writer, created));
}

/** Stores what an editor has made of a document. */
export function receiveChangedForm(writer: FormWriter, formId: string, sent: SentForm): Form {
  const { access } = writer;
  const stored = access.store.forms.get(formId);
  if (stored && isRepeated(access, stored, sent)) return receiveAgain(writer, stored, sent);

  const form = access.checked(stored, "edit");
  if (form.lockedBy && form.lockedBy !== access.caller.userId) throw new Refusal(423);
  const beside = arrivingWith(access, sent, form.attachments, false);
  const content = changedContent(access, form, sent);
  if (Date.parse(sent.lastChange ?? "") >= Date.parse(form.content.lastChange))
    return passedOn(writer, writer.update(form, content, beside));

  const before = contentSince(access.store, form, sent.lastChange);
  const template = access.store.templates.get(form.content.templateId);
  if (!before || !template || content.data.length > MOST_JOINED) throw new Refusal(409);
  const joined = joinEdits(content, before, form.content, template, beside.attachments);
  // The device's copy lacks what others have changed: it isn't to be taken for the latest, should it come again.
  const outdated = { ...form, takenTags: before.tags };
  const latest = passedOn(writer, writer.update(outdated, joined, { ...beside, lastWrite: undefined }));
  return { ...latest, content: { ...latest.content, lastChange: before.lastChange } };
}

/** A document as it was when somebody took it whom others have overtaken since. */
function contentSince(store: Store, { formId }: Form, lastChange = ""): FormContent | undefined {
  const version = store.formVersions.first("form", formId, { from: lastChange });
  return version?.content.lastChange === lastChange ? version.content : undefined;
}

/**
 * The documents that this one replaces. Its `sortDate` says when it was made from them: a forerunner that has changed
 * since stays, or the change would be lost.
 */
function forerunnersOf({ store }: FormAccess, { replaceFormIds, sortDate }: SentForm): Form[] {
  const hasChanged = (formId: string) =>
    Date.parse(store.formVersions.lastOrder("form", formId) ?? "") > Date.parse(sortDate ?? "");
  return [...new Set(replaceFormIds)]
    .filter((formId) => !hasChanged(formId))
    .flatMap((formId) => store.forms.get(formId) ?? []);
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

function receiveAgain(writer: FormWriter, form: Repeated, sent: SentForm): Form {
  const { access } = writer;
  const { isOrigin, sentAt, digest } = form.lastWrite;
  access.mustWriteAgain(form, isOrigin, isUnchanged(digest, sent));
  // An attempt that was held up on the line must not undo the one that overtook it.
  if (sent.sentAt !== undefined && sent.sentAt < sentAt) throw new Refusal(409);
  const beside = arrivingWith(access, sent, form.attachments, isOrigin);
  return passedOn(writer, writer.update(form, changedContent(access, form, sent), beside, form.lastWrite));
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

function changedContent(access: FormAccess, form: Form, sent: SentForm): FormContent {
  const { templateId, creatorUUID, divs } = form.content;
  if (sent.templateId !== templateId) throw new Refusal(400, "A document keeps its template.");
  // The dividers say who may see the document. A partner's people edit it, too.
  const content: FormContent = { ...checkedContent(access, sent, form.content), creatorUUID, divs };
  const { userId, tenantId } = access.caller;
  const task = taskOf(access.store, form.content);
  if (task && task.tenantId !== tenantId) content.taskEventId = task.id; // this editor doesn't know it
  const whole = access.restrictionOf(form).protect(content, form.content, form.withheld?.[userId]);
  tellOfClosed(access, form, content, whole);
  return editedContent(access.store, form, whole, userId);
}

/** A parent that a partner has taken back meanwhile is left out: refusing it would hold the document for ever. */
function checkedContent(access: FormAccess, sent: SentForm, before?: FormContent): FormContent {
  const content = contentFrom(sent);
  mustSeeFiles(access, content.files, before?.files);
  const known = new Set(before?.parentIds);
  const parentIds = [...new Set(content.parentIds)];
  const added = new Set(access.withoutWithheld(parentIds.filter((formId) => !known.has(formId))));
  return { ...content, parentIds: parentIds.filter((formId) => known.has(formId) || added.has(formId)) };
}

function passedOn(writer: FormWriter, form: Form): Form {
  updateFollowers(writer, form);
  return form;
}

function arrivingWith(
  { store, caller: { userId } }: FormAccess,
  sent: SentForm,
  attachments: Attachment[],
  isOrigin: boolean,
): Beside {
  const copy = copyFrom(sent);
  return {
    attachments: attachmentsWith(store, attachments, sent, userId),
    lastWrite: copy && { ...copy, userId, tags: sent.tags ?? [], isOrigin, digest: digestOf(sent) },
  };
}

/**
 * A document's attachments with those that came with it: the ones uploaded before it existed become its own, and
 * all follow their fields, whose rows may have moved while it was edited.
 */
function attachmentsWith(
  store: Store,
  before: Attachment[],
  { attachments: sent = [] }: SentForm,
  userId: string,
): Attachment[] {
  const kept = before.map((attachment) => {
    const change = sent.find((each) =>
      each.attachmentId ? each.attachmentId === attachment.attachmentId : each.fileId === attachment.fileId,
    );
    return change ? { ...attachment, keys: change.keys ?? [] } : attachment;
  });
  const arrived = sent.flatMap((each) => {
    const waiting = each.attachmentId ? undefined : store.waitingAttachments.get(each.fileId ?? "");
    if (!waiting || waiting.owner !== userId) return [];
    store.waitingAttachments.remove(waiting.fileId);
    return [asOwn(waiting, each)];
  });
  return [...kept, ...arrived];
}

function asOwn(waiting: Attachment, sent: Static<typeof sentAttachment>): Attachment {
  return {
    ...waiting,
    attachmentId: newId(),
    keys: sent.keys ?? [],
    passToChildren: sent.passToChildren === true,
    passToPartners: sent.passToPartners === true,
    attachmentTypeId: sent.attachmentTypeId,
    customValues: sent.customValues ?? {},
  };
}
