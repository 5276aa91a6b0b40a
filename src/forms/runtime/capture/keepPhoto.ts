import type { MediaControl } from "../controls";
import type { OpenForm } from "../OpenForm";
import { clearCanvas } from "./clearCanvas";
import { type CaptureMarker, saveFileParams } from "./saveFileParams";
import { showFile } from "./showFile";

/** Makes a stored picture the photo of a field. What was drawn on the old one goes with it. */
export async function keepPhoto(
  form: OpenForm,
  field: MediaControl,
  storeId: string,
  marker?: CaptureMarker,
): Promise<void> {
  saveFileParams(form, field, "src", storeId, marker);
  if (field.type === "canvas") clearCanvas(form, field, "canvasSrc");
  await showFile(form, field, storeId);
}
