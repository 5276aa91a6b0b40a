/*
 * Stores the first of the chosen files unchanged and makes it a field's video, unless it is
 * missing or larger than LARGEST_FILE.
 */
import { FileService } from "../../../data/files/FileService";
import { UI } from "../../../ui/UI";
import type { MediaControl } from "../controls";
import type { OpenForm } from "../OpenForm";
import { inTurn } from "./inTurn";
import { keepVideo } from "./keepVideo";
import { LARGEST_FILE } from "./largestFile";

const MEGABYTE = 1024 * 1024;

/** Makes a chosen file the video of a field. */
export async function saveVideo(form: OpenForm, field: MediaControl, [file]: readonly File[]): Promise<void> {
  if (!file) return;
  if (file.size > LARGEST_FILE) {
    // Counts in units of 1,048,576 bytes with one decimal: 62,914,560 bytes are shown as 60.0.
    const size = (file.size / MEGABYTE).toFixed(1);
    await UI.alert("File size too large", `Your file is ${size} MB. 50 MB is currently supported.`);
    return;
  }
  await inTurn(form, field, async () => {
    await keepVideo(form, field, await FileService.save(null, file));
  });
}
