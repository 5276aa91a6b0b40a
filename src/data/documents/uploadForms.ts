import { clock } from "../../base/dates/clock";
import { attachedAt } from "../../base/entries/attachedAt";
import { packRowNames, type RowNames } from "../../base/entries/rowNames";
import { loaded } from "../../base/records/records";
import { counted } from "../../base/text/counted";
import { html } from "../../base/text/html";
import { decodeJson, naming, RequestError } from "../../base/transfer/http";
import { isOffline as hasNoLine } from "../../base/transfer/isOffline";
import { isObject } from "../../base/values/isObject";
import { NO_CONNECTION } from "../../core/errors/handleError";
import { isOffline, Queue, type ReportProgress } from "../../core/requests/Queue";
import { Request } from "../../core/requests/Request";
import { Account } from "../../core/session/Account";
import { notice } from "../../ui/boxes/notice";
import { UI } from "../../ui/UI";
import { FileIO } from "../files/FileIO";
import { FormIO } from "../remoteForms/FormIO";
import { listedAs } from "../remoteForms/FormsRemoteChildren";
import type { AttachmentEntry } from "./AttachmentEntry";
import { knownDeviceId } from "./deviceId";
import { Form } from "./Form";
import { formPath } from "./formPath";
import { inProgress } from "./inProgress";
import { removeLocalForm } from "./removeLocalForm";
import { tellOfStaying } from "./tellOfStaying";

type Data = Record<string, unknown>;

/** Long documents on poor lines take their time, in milliseconds. */
const TIMEOUT = 230_000;
/** The server alone answers so, and only where it has no such document. */
const IS_GONE = 410;

/** In milliseconds: a sign-in window may stay open on a shared device until somebody else finds it. */
const AT_ONCE = 120_000;

/**
 * The documents at whose submission somebody has signed in who may not be their author, by their ids. True where they were
 * surely in hand.
 */
export const submittedSignedOut = new Map<string | undefined, boolean>();

/**
 * Sends documents with their files, and takes them off this device once the server has them. Those that fail stay
 * here and the others go on; it ends when all have ended, and fails if one has.
 * @param wereOpen whether they are submitted by whoever has just had them open, and not from a list
 */
export async function uploadForms(
  forms: readonly Form[],
  progress?: ReportProgress,
  wereOpen = false,
): Promise<FormIO[]> {
  await ensureAuthor(forms, wereOpen).catch((reason) => {
    tellRest(forms.map(() => ({ status: "rejected", reason })));
    throw reason;
  });
  // Without a line to begin with, there is nothing to wait for.
  const report = hasNoLine() ? undefined : progress;
  const uploads = forms.map((form) => uploadForm(form, report, forms.length > 1));
  const outcomes = await Promise.allSettled(uploads);
  tellRest(outcomes);
  const answers = outcomes.flatMap((each) => (each.status === "fulfilled" ? each.value : []));
  tellOfStaying(answers.flatMap(({ staying }) => staying));
  tellOfRemarks(answers);
  return Promise.all(uploads);
}

/**
 * Creates or replaces one document on the server. Sending it again is safe: the server knows this copy by its `id`,
 * and the newer of two attempts by `sentAt`.
 */
export async function sendForm(data: Data, isOneOfMany = false): Promise<FormIO> {
  const request = {
    jsonData: {
      ...data,
      refusedTexts: undefined,
      foundHidden: undefined,
      dayOfResults: undefined,
      // One that nobody has changed keeps the results that it came with.
      templateChange: data.dirty ? data.templateChange : undefined,
      rowNames: packRowNames((data.rowNames ?? {}) as RowNames),
      attachedAt: attachedAt((data.attachments ?? []) as AttachmentEntry[], Account.getUser()?.userId),
    },
    timeout: TIMEOUT,
    accepts: naming("formId"),
    about: isOneOfMany ? String(data.title || "Without a title") : undefined,
  };
  const answer = data.phantom
    ? await Request.post<Data>({ url: "form/", ...request })
    : await Request.put<Data>({
        url: formPath(String(data.formId)),
        params: { device: knownDeviceId() },
        ...request,
      });
  return loaded(FormIO, answer);
}

/** The sign-in gate. Where it may be somebody else who signs in, `claimDocuments` goes on with the submission. */
async function ensureAuthor(forms: readonly Form[], wereOpen: boolean): Promise<void> {
  const wasSignedOut = !Account.isLoggedIn();
  const submittedAt = clock.now();
  const areInHand = () => wereOpen && clock.now() - submittedAt < AT_ONCE;
  try {
    await Account.ensureLogin();
    if (!areInHand() && forms.some(({ begunAs }) => begunAs)) throw undefined;
  } catch (reason) {
    if (wasSignedOut && Account.isLoggedIn())
      for (const { id } of forms) submittedSignedOut.set(id, areInHand());
    throw reason;
  }
  for (const form of forms) form.set({ begunAs: undefined });
}

async function uploadForm(
  form: Form,
  progress: ReportProgress | undefined,
  isOneOfMany: boolean,
): Promise<FormIO> {
  // Counted with its files: after them, it would have the progress go back.
  progress?.("+");
  const onceCounted: typeof progress = progress && ((report) => progress(report === "+" ? 0 : report));
  await FileIO.upload(form, progress);
  let sent = "";
  const answer = await Queue.push(() => {
    form.set({ sentAt: Math.max(clock.now(), form.sentAt + 1) });
    const data = form.toStored();
    sent = JSON.stringify(data);
    return sendForm(data, isOneOfMany).catch((error) => {
      if (error instanceof RequestError && error.status === IS_GONE) beginAnew(form);
      else form.set({ overrules: contestedBy(error) ?? form.overrules });
      throw error;
    });
  }, onceCounted);
  showAsSent(form, answer);
  const isEdited = JSON.stringify(form.toStored()) !== sent;
  // What was edited meanwhile, here or in another tab, is sent again in the place of what the server has now.
  form.set({ formId: answer.formId, lastChange: answer.lastChange, phantom: false });
  if (!isEdited) await removeLocalForm(form);
  return answer;
}

/**
 * Makes a new document of one that was deleted meanwhile, or lost with a backup. The server may have lost its files, too, and has no
 * attachments of it any more.
 */
function beginAnew(form: Form): void {
  const { formId, creatorUUID } = new Form();
  form.set({
    ...{ formId, creatorUUID, phantom: true, replaceFormIds: [] },
    files: form.files.map((file) => (file.storeId ? { ...file, fileId: undefined } : file)),
    attachments: form.attachments.filter((each) => each.formId !== form.formId),
  });
}

/** The version that a document was refused for, as others have changed the same fields in it. */
function contestedBy(error: unknown): string | undefined {
  if (!(error instanceof RequestError) || error.status !== 409) return undefined;
  const answer = decodeJson(error.response.responseText, true);
  return isObject(answer) && typeof answer.lastChange === "string" ? answer.lastChange : undefined;
}

/** Says at once what isn't stored as it was sent: the user has to look at it again. */
function tellOfRemarks(answers: readonly FormIO[]): void {
  const lines = answers.flatMap(({ title, remarks }) => remarks.map((remark) => `${title}: ${remark}`));
  if (lines.length) void UI.alert("Not As Submitted", html`${lines}`);
}

/** No upload fails without a word on where its document waits, nor ends halfway without one on how many were sent. */
function tellRest(outcomes: readonly PromiseSettledResult<FormIO>[]): void {
  const failures = outcomes.flatMap((outcome) => (outcome.status === "rejected" ? [outcome.reason] : []));
  const isWaiting = failures.some(Boolean); // what the user has cancelled fails without a reason
  const sent = outcomes.length - failures.length;
  if (isWaiting) {
    const rest = `What is still to be sent waits under "${inProgress()}".`;
    const said = notice.message?.markup.split("<br>").filter((line) => line !== rest) ?? [];
    UI.ghostMsg([...(failures.some(isOffline) ? [NO_CONNECTION] : said), rest].join("<br>"));
  } else if (sent && failures.length) {
    UI.ghostMsg(`${counted(sent, "document")} submitted.`);
  }
}

/**
 * Keeps the list of the server's documents true without another request. What the server works out or has been told
 * meanwhile is in its answer: this device's copy is as old as the edit.
 */
function showAsSent(form: Form, answer: FormIO): void {
  const { id, ...content } = form.toStored();
  const { title, lastChange, lockedBy, tags, tagInfo, thumbnail, location, partners, sync } = answer;
  const { templateChange, chatChannels, formGroupIds, hasTaskEvents, attachments } = answer;
  for (const listed of listedAs(form.formId))
    listed.load({
      ...content,
      templateChange,
      title,
      lastChange,
      lockedBy: lockedBy ?? null,
      tags,
      tagInfo,
      thumbnail: thumbnail ?? null,
      location,
      partners,
      sync: sync ?? null,
      chatChannels,
      formGroupIds,
      hasTaskEvents,
      attachments,
    });
}
