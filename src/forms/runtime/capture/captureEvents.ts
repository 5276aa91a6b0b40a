import { unstoredLayer } from "../../../data/documents/unstoredLayer";
import { FileService } from "../../../data/files/FileService";
import type { Component } from "../../../ui/Component";
import type { DrawingField } from "../../controls/media/drawing/DrawingField";
import type { MediaField } from "../../controls/media/MediaField";
import type { FormEvents } from "../events";
import type { OpenForm } from "../OpenForm";
import { storeUnderMask } from "../underMask";
import { getMultiplePhotoAlbum, saveMultiplePhotos, takeMultiplePhotos } from "./photoRows";
import { rotatePhoto, savePhoto, takePhoto } from "./photos";
import { showAttachments } from "./showAttachments";
import { dropFile, inTurn, saveFileParams } from "./storedFiles";
import { getLocation, scanBarcode } from "./valueButtons";
import { onVideoThumbChange, saveVideo, takeVideo } from "./videos";

const photo = {
  photochange: capture(saveSinglePhoto),
  takephoto: capture(takePhoto),
  rotate: capture(rotatePhoto),
};

/** Photos, drawings, videos, scanned codes and places, on their way from their controls into the document. */
export const captureEvents: FormEvents = {
  photofield: photo,
  canvas: {
    ...photo,
    canvaschange: capture(onCanvasChange),
    clear: capture((form, drawing: MediaField, property: "src" | "canvasSrc") =>
      inTurn(form, drawing, async () => dropFile(form, drawing, property)),
    ),
    noteschange: capture(onNotesChange),
  },
  video: {
    videochange: capture(saveVideo),
    takevideo: capture(takeVideo),
    thumbchange: capture(onVideoThumbChange),
  },
  dynamicpanel: {
    photochange: capture(saveMultiplePhotos),
    takephoto: capture(takeMultiplePhotos),
    getphotoalbum: capture(getMultiplePhotoAlbum),
  },
  barcode: { click: capture(scanBarcode) },
  location: { click: capture(getLocation) },
  attachmentbutton: { click: showAttachments },
};

/** What is only to be looked at takes nothing in. */
function capture<C extends Component, Told extends unknown[]>(
  work: (form: OpenForm, component: C, ...told: Told) => unknown,
) {
  return async (form: OpenForm, component: C, ...told: Told): Promise<void> => {
    if (!form.isReadOnly && !component.isReadOnly && !component.isDisabled)
      await work(form, component, ...told);
  };
}

/** Of several dropped files, none can be the one photo. */
async function saveSinglePhoto(form: OpenForm, field: MediaField, files: readonly File[]): Promise<void> {
  const image = files.length === 1 ? files[0] : undefined;
  await storeUnderMask(form, "Resizing...", () => savePhoto(form, field, image));
}

/** Stores what the user has drawn, twice as fine as the template shows it, however small the screen. */
async function onCanvasChange(form: OpenForm, drawing: DrawingField, layer: string): Promise<void> {
  const drawn = { documentId: form.document.id, key: drawing.dataKey, layer };
  unstoredLayer.keep(drawn);
  await inTurn(form, drawing, async (isNewest) => {
    const { offsetWidth, offsetHeight } = drawing.element ?? {};
    const width = 2 * (Number(drawing.width) || offsetWidth || 0);
    const height = 2 * (Number(drawing.height) || offsetHeight || 0);
    const storeId = await FileService.resizeImageAndSave(layer, width, height, "png");
    saveFileParams(form, drawing, "canvasSrc", storeId);
    unstoredLayer.drop(drawn);
    if (drawing.isDestroyed) return;
    // While an older stroke was being stored, the user may have gone on drawing.
    if (isNewest()) drawing.setSrc(layer, "canvasSrc", true);
    dropMissingPhoto(form, drawing);
  });
}

/** Notes without a text aren't kept. */
function onNotesChange(form: OpenForm, drawing: DrawingField): void {
  const notes = drawing
    .getNotes()
    .filter(({ value }) => value)
    .map(({ title, value, x, y, h, w }) => ({ title, value, x, y, h, w }));
  form.values.setValue(`${drawing.dataKey}-notes`, notes.length > 0 ? JSON.stringify(notes) : null);
}

/** A new drawing takes the place of a photo that is lost: neither this device nor the server has it. */
function dropMissingPhoto({ document }: OpenForm, drawing: DrawingField): void {
  const photo = FileService.getRef(document.files, drawing.dataKey ?? "", "src");
  if (drawing.missing.includes("src") && !photo?.fileId) drawing.clearSrc("src");
}
