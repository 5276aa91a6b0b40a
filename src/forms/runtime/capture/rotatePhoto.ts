import { blobToDataURL } from "../../../base/transfer/files";
import { turnImage } from "../../../core/device/images";
import { FileService } from "../../../data/files/FileService";
import type { MediaControl } from "../controls";
import type { OpenForm } from "../OpenForm";
import { underMask } from "../underMask";
import { inTurn } from "./inTurn";
import { saveFileParams } from "./saveFileParams";

interface Turned {
  property: "src" | "canvasSrc";
  shown: string;
  storeId: string;
}

/**
 * Turns a photo and what is drawn on it a quarter to the left, each in its own file. They change together, and nobody
 * draws meanwhile.
 */
export async function rotatePhoto(form: OpenForm, field: MediaControl): Promise<void> {
  await form.store(underMask(form, undefined, () => inTurn(form, field, () => turnAll(form, field))));
}

async function turnAll(form: OpenForm, field: MediaControl): Promise<void> {
  if (!field.loaded) return;
  const turned: Turned[] = [];
  for (const property of ["src", "canvasSrc"] as const) {
    const address = field.get(property);
    if (typeof address === "string" && address) turned.push(await turn(field, property, address));
  }
  for (const { property, shown, storeId } of turned) {
    saveFileParams(form, field, property, storeId);
    field.setSrc(shown, property);
    if (property === "src") form.changes.during(() => form.repeaters.show(field.dataKey!, shown));
  }
  field.turnNotes?.();
}

async function turn(
  { naturalWidth: width, naturalHeight: height }: MediaControl,
  property: Turned["property"],
  address: string,
): Promise<Turned> {
  // What is shown is turned next: without loss, so that four turns don't wear the photo out.
  const lossless = await turnImage(address, { width, height }, "png");
  const stored = property === "src" ? await turnImage(address, { width, height }, "jpeg") : lossless;
  return { property, shown: await blobToDataURL(lossless), storeId: await FileService.save(null, stored) };
}
