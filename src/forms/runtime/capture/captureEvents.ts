import { FileService } from "../../../data/files/FileService";
import type { Component } from "../../../ui/Component";
import type { DrawingControl, MediaControl } from "../controls";
import type { FormEvents } from "../events";
import type { OpenForm } from "../OpenForm";
import { underMask } from "../underMask";
import { clearCanvas } from "./clearCanvas";
import { getLocation } from "./getLocation";
import { getMultiplePhotoAlbum } from "./getMultiplePhotoAlbum";
import { inTurn } from "./inTurn";
import { onCanvasChange } from "./onCanvasChange";
import { rotatePhoto } from "./rotatePhoto";
import { saveFileParams } from "./saveFileParams";
import { saveMultiplePhotos } from "./saveMultiplePhotos";
import { savePhoto } from "./savePhoto";
import { saveVideo } from "./saveVideo";
import { scanBarcode } from "./scanBarcode";
import { showAttachments } from "./showAttachments";
import { takeMultiplePhotos } from "./takeMultiplePhotos";
import { takePhoto } from "./takePhoto";
import { takeVideo } from "./takeVideo";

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
    clear: capture((form, drawing: MediaControl, property: "src" | "canvasSrc") =>
      inTurn(form, drawing, async () => clearCanvas(form, drawing, property)),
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
async function saveSinglePhoto(form: OpenForm, field: MediaControl, files: readonly File[]): Promise<void> {
  const image = files.length === 1 ? files[0] : undefined;
  await form.store(underMask(form, "Resizing...", () => savePhoto(form, field, image)));
}

async function onVideoThumbChange(form: OpenForm, video: MediaControl, picture: string): Promise<void> {
  await inTurn(form, video, async () => {
    saveFileParams(form, video, "thumbSrc", await FileService.save(null, picture));
    if (!video.isDestroyed) video.setSrc(picture, "thumbSrc");
  });
}

/** Notes without a text aren't kept. */
function onNotesChange(form: OpenForm, drawing: DrawingControl): void {
  const notes = drawing
    .getNotes()
    .filter(({ value }) => value)
    .map(({ title, value, x, y, h, w }) => ({ title, value, x, y, h, w }));
  form.values.setValue(`${drawing.dataKey}-notes`, notes.length > 0 ? JSON.stringify(notes) : null);
}
