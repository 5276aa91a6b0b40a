import type { MediaControl } from "../controls";
import type { OpenForm } from "../OpenForm";
import { clearCanvas } from "./clearCanvas";
import { type CaptureMarker, saveFileParams } from "./saveFileParams";
import { showFile } from "./showFile";

/** Makes a stored video the one of a field. The picture of the old one goes with it. */
export async function keepVideo(
  form: OpenForm,
  field: MediaControl,
  storeId: string,
  marker?: CaptureMarker,
): Promise<void> {
  saveFileParams(form, field, "src", storeId, marker);
  clearCanvas(form, field, "thumbSrc");
  await showFile(form, field, storeId, true);
}
