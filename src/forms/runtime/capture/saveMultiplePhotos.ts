import { raise } from "../../../base/events/raise";
import { UI } from "../../../ui/UI";
import type { DynamicPanel } from "../../controls/rows/DynamicPanel";
import type { MediaControl } from "../controls";
import type { OpenForm } from "../OpenForm";
import { underMask } from "../underMask";
import { savePhoto } from "./savePhoto";

/** Puts each of the files into a row of its own, after those that hold something. */
export async function saveMultiplePhotos(
  form: OpenForm,
  panel: DynamicPanel,
  files: readonly File[],
): Promise<void> {
  if (files.some(({ type }) => !type.startsWith("image/"))) {
    UI.ghostMsg("Only images supported.");
    return;
  }
  const problem = await form.store(underMask(form, "Resizing...", () => saveAll(form, panel, files)));
  if (problem) UI.ghostMsg(problem);
}

/** Answers what went wrong. Photos saved before that stay. */
async function saveAll(
  form: OpenForm,
  panel: DynamicPanel,
  files: readonly File[],
): Promise<string | undefined> {
  const { document } = form;
  let row = document.countData(panel.dataKey!);
  for (const file of files) {
    const field = panel.getImageFieldAt(row) as MediaControl | undefined;
    if (!field) {
      const msg = `Bad target on saveMultiplePhotos: ${panel.dataKey}, ${document.templateId}`;
      raise({ msg, sourceClass: "saveMultiplePhotos" });
      return "Could not save photos. Please try again.";
    }
    const isSaved = await savePhoto(form, field, file).catch(() => false); // told by the file store
    if (!isSaved) return "Could not save all photos. Please try again.";
    row += 1;
  }
}
