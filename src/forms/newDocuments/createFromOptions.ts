import { counted } from "../../base/text/counted";
import { FormService } from "../../data/documents/FormService";
import type { MergeRequest, MergeResult } from "../../data/documents/mergeForms";
import { Progress } from "../../ui/boxes/Progress";
import { UI } from "../../ui/UI";

/** What new documents are made of, as the user chose it. */
export interface NewFormOptions extends Omit<MergeRequest, "progress"> {
  /** By the data key in the source, the one in the new document. */
  fieldMappings?: Readonly<Record<string, string>>;
}

/** Creates the documents, several only after a question. Nothing when the user says no. */
export async function createFromOptions(options: NewFormOptions): Promise<MergeResult | undefined> {
  if (options.isBatchCreate && !(await confirmBatch(options))) return;
  const progress = Progress.open();
  try {
    const result = await FormService.getMerge({ ...options, progress: (step) => progress.update(step) });
    if (options.isBatchCreate) tellBatch(result);
    return result;
  } finally {
    progress.end();
  }
}

async function confirmBatch({ forms, plucks }: NewFormOptions): Promise<boolean> {
  const count = forms.length > 1 ? forms.length : (plucks?.length ?? 0);
  return count > 0 && UI.confirm("Please Confirm", `Create ${counted(count, "new document")}?`);
}

function tellBatch({ forms, createRemote }: MergeResult): void {
  UI.ghostMsg(
    `${counted(forms.length, "document")} created ${createRemote ? "and uploaded" : "as in-progress"}.`,
  );
}
