import { counted } from "../../base/text/counted";
import { html } from "../../base/text/html";
import { RequestError } from "../../base/transfer/http";
import { wasShown } from "../../core/errors/handleError";
import { withProgress } from "../../core/requests/withProgress";
import { FormService } from "../../data/documents/FormService";
import type { MergeOrigin, MergeRequest, MergeResult } from "../../data/documents/mergeForms";
import { listedAs } from "../../data/remoteForms/FormsRemoteChildren";
import { UI } from "../../ui/UI";

/** What new documents are made of, as the user chose it. */
export interface NewFormOptions extends Omit<MergeRequest, "progress" | "isCancelled" | "onFailure"> {
  /** By the data key in the source, the one in the new document. */
  fieldMappings?: Readonly<Record<string, string>>;
}

/** Creates the documents, several only after a question. Nothing when the user says no. */
export async function createFromOptions(options: NewFormOptions): Promise<MergeResult | undefined> {
  if (options.isBatchCreate && !(await confirmBatch(options))) return;
  const failures = new Map<MergeOrigin, unknown>();
  const onFailure = (origin: MergeOrigin, error: unknown) => failures.set(origin, error);
  const result = await withProgress(undefined, (progress, isCancelled) =>
    FormService.getMerge({ ...options, progress, isCancelled, onFailure }),
  ).catch((error) => {
    if (!options.isBatchCreate && [...failures.values()].some(isForEach)) return undefined;
    if (error && ![...failures.values()].some(wasShown)) UI.ghostMsg("No document could be created.");
    throw error;
  });
  if (!result) return createFromOptions({ ...options, isBatchCreate: true });
  if (options.isBatchCreate) await tellBatch(result, [...failures.keys()]);
  return result;
}

/** The server has chosen the target by the documents' values, and each gives one of its own there. */
function isForEach(error: unknown): boolean {
  return error instanceof RequestError && error.status === 422;
}

async function confirmBatch({ forms, plucks, mergeOptions }: NewFormOptions): Promise<boolean> {
  const origins = forms.length > 1 ? forms.length : (plucks?.length ?? 0);
  const count = origins * (mergeOptions.syncTo?.length || 1); // each partner gets one of its own
  return count > 0 && UI.confirm("Please Confirm", `Create ${counted(count, "new document")}?`);
}

/** What has failed is named, so that it alone can be tried again. */
async function tellBatch({ forms }: MergeResult, failed: readonly MergeOrigin[]): Promise<void> {
  const inProgress = forms.filter(({ phantom }) => phantom).length;
  const tell = (count: number, where: string) =>
    count ? [`${counted(count, "document")} created ${where}.`] : [];
  const made = [
    ...tell(forms.length - inProgress, "and uploaded"),
    ...tell(inProgress, "as in-progress"),
  ].join(" ");
  if (!failed.length) return UI.ghostMsg(made);
  await UI.alert(
    "Not All Created",
    html`${made}<br><br>None could be created from:<br>${failed.map(nameOf)}`,
  );
}

/** A row by its number, as the row selection shows it; a document by its title. */
function nameOf({ formIds: [formId], pluck }: MergeOrigin): string | undefined {
  const indices = pluck?.split(".").filter((part) => /^\d+$/.test(part));
  if (indices) return `Row ${indices.map((index) => Number(index) + 1).join(".")}`;
  return listedAs(formId)[0]?.title || formId;
}
