import { getLocalStorageSize } from "../../base/page/getLocalStorageSize";
import { naming } from "../../base/transfer/http";
import { Turns } from "../../base/transfer/Turns";
import { Queue, type ReportProgress } from "../../core/requests/Queue";
import { Request } from "../../core/requests/Request";
import { Account } from "../../core/session/Account";
import { UI } from "../../ui/UI";
import { FileIO } from "../files/FileIO";
import { FileService } from "../files/FileService";
import { keepFiles } from "../files/keptFiles";
import { listedAs } from "../remoteForms/FormsRemoteChildren";
import { ResourceService } from "../resources/ResourceService";
import { Templates } from "../templates/Templates";
import { deviceId } from "./deviceId";
import { holdAgain, letGo, noteLetGo } from "./discardForm";
import type { Form } from "./Form";
import { Forms } from "./Forms";
import { formPath } from "./formPath";
import { type ServerForm, toLocalForm } from "./ServerForm";
import { showInLists } from "./showInLists";
import { shownFilesOf } from "./shownFilesOf";

interface Listed {
  formId?: string;
  templateId?: string;
}

/** So many documents fit on a device, besides what else is on its way. */
const MOST_FORMS = 1000;
const MOST_MEGABYTES = 4;

/** Ids of the documents that are on their way to this device. */
const underWay = new Set<string>();
globalThis.addEventListener?.("pagehide", () => underWay.forEach(noteLetGo));
/** A few at a time, each with its files: who cancels halfway has half of them, and no locks on the others. */
const turns = new Turns(6);

/**
 * Takes documents for editing: the server locks them for the user. Returns how each download ended; the user is told
 * of those that can't be taken, and they are left out. Once it is cancelled, nothing more is taken: those still on
 * their way are given back, and fail without a reason.
 */
export async function downloadForms(
  forms: readonly Listed[],
  progress?: ReportProgress,
  isCancelled: () => boolean = () => false,
): Promise<PromiseSettledResult<Form>[]> {
  await Account.ensureLogin();
  const downloads: Promise<Form>[] = [];
  const isFull = getLocalStorageSize() > MOST_MEGABYTES;
  for (const form of forms) {
    const obstacle = obstacleTo(form, isFull);
    if (obstacle) UI.ghostMsg(obstacle);
    else downloads.push(downloadForm(form.formId ?? "", isCancelled, progress));
  }
  return Promise.allSettled(downloads);
}

function obstacleTo({ formId = "", templateId }: Listed, isFull: boolean): string | undefined {
  if (!Templates.findBy("templateId", templateId)) return "Template not available.";
  if (underWay.has(formId) || Forms.findBy("formId", formId))
    return "Document(s) have been downloaded already. Remove first.";
  const count = Forms.records.length + underWay.size + Queue.length;
  return isFull || count >= MOST_FORMS ? "Exceeding download limit." : undefined;
}

async function downloadForm(
  formId: string,
  isCancelled: () => boolean,
  progress?: ReportProgress,
): Promise<Form> {
  underWay.add(formId);
  progress?.("+");
  try {
    return await turns.take(() => lockAndFetch(formId, isCancelled, progress));
  } finally {
    underWay.delete(formId);
    progress?.("-");
  }
}

async function lockAndFetch(
  formId: string,
  isCancelled: () => boolean,
  progress?: ReportProgress,
): Promise<Form> {
  await holdAgain(formId);
  try {
    const document = await Request.get<ServerForm>({
      url: formPath(formId, ""),
      params: { applyLock: true, device: deviceId(), packed: true },
      accepts: naming("templateId"),
      isHeldBack: isCancelled,
    });
    await ResourceService.syncFor([document]);
    const form = await fetchFiles(document, isCancelled, progress);
    if (form) return form;
  } catch (error) {
    if (error) void letGo(formId); // it may be locked, also when no answer has said so
    throw error;
  }
  await letGo(formId);
  return Promise.reject();
}

/** Puts the document on this device once its files are here; not when that is cancelled before. */
async function fetchFiles(
  document: ServerForm,
  isCancelled: () => boolean,
  progress?: ReportProgress,
): Promise<Form | undefined> {
  const { formId, files = [] } = document;
  const form = await keepFiles(files, async () => {
    try {
      if (!isCancelled()) await FileIO.download(shownFilesOf(document), progress);
    } catch (error) {
      if (!isCancelled()) throw error;
    }
    if (isCancelled()) return undefined;
    const known = Forms.findBy("formId", formId); // another tab may have been quicker
    const copy = known ?? toLocalForm(document);
    if (!known) {
      Forms.add(copy);
      showInLists(copy);
    }
    for (const listed of listedAs(formId)) listed.load({ lockedBy: Account.getUser()?.userId });
    return copy;
  });
  if (!form) await FileService.remove(files);
  return form;
}
