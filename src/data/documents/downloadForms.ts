import { getLocalStorageSize } from "../../base/page/getLocalStorageSize";
import { naming } from "../../base/transfer/http";
import { Queue, type ReportProgress } from "../../core/requests/Queue";
import { Request } from "../../core/requests/Request";
import { Account } from "../../core/session/Account";
import { UI } from "../../ui/UI";
import { FileIO } from "../files/FileIO";
import { keepFiles } from "../files/keptFiles";
import { listedAs } from "../remoteForms/FormsRemoteChildren";
import { Templates } from "../templates/Templates";
import type { Form } from "./Form";
import { Forms } from "./Forms";
import { formPath } from "./formPath";
import { type ServerForm, toLocalForm } from "./ServerForm";

interface Listed {
  formId?: string;
  templateId?: string;
}

/** So many documents fit on a device, besides what else is on its way. */
const MOST_FORMS = 1000;
const MOST_MEGABYTES = 4;

/** Ids of the documents that are on their way to this device. */
const underWay = new Set<string>();

/**
 * Takes documents for editing: the server locks them for the user. Returns how each download ended; the user is told
 * of those that can't be taken, and they are left out.
 */
export async function downloadForms(
  forms: readonly Listed[],
  progress?: ReportProgress,
): Promise<PromiseSettledResult<Form>[]> {
  await Account.ensureLogin();
  const downloads: Promise<Form>[] = [];
  const isFull = getLocalStorageSize() > MOST_MEGABYTES;
  for (const form of forms) {
    const obstacle = obstacleTo(form, isFull);
    if (obstacle) UI.ghostMsg(obstacle);
    else downloads.push(downloadForm(form.formId ?? "", progress));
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

async function downloadForm(formId: string, progress?: ReportProgress): Promise<Form> {
  underWay.add(formId);
  progress?.("+");
  try {
    const document = await Request.get<ServerForm>({
      url: formPath(formId, ""),
      params: { applyLock: true },
      accepts: naming("templateId"),
    });
    const files = document.files ?? [];
    return await keepFiles(files, async () => {
      await FileIO.download(files, progress);
      const known = Forms.findBy("formId", formId); // another tab may have been quicker
      const form = known ?? toLocalForm(document);
      if (!known) Forms.add(form);
      for (const listed of listedAs(formId)) listed.load({ lockedBy: Account.getUser()?.userId });
      return form;
    });
  } finally {
    underWay.delete(formId);
    progress?.("-");
  }
}
