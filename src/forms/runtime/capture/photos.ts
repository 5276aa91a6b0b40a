import { blobToDataURL } from "../../../base/transfer/files";
import { getMarkerFromEXIF, type PhotoMarker, turnImage } from "../../../core/device/images";
import { Config } from "../../../core/settings/Config";
import { FileService } from "../../../data/files/FileService";
import { UnreadablePictureError } from "../../../data/files/UnreadablePictureError";
import { takePicture } from "../../../platform/camera";
import type { Settings } from "../../../ui/Component";
import { UI } from "../../../ui/UI";
import { DrawingField } from "../../controls/media/drawing/DrawingField";
import type { MediaField } from "../../controls/media/MediaField";
import type { OpenForm } from "../OpenForm";
import { storeUnderMask } from "../underMask";
import {
  type CaptureMarker,
  clearCanvas,
  currentMarker,
  inTurn,
  LARGEST_FILE,
  saveFileParams,
  showFile,
} from "./storedFiles";

export interface StoredPicture {
  storeId: string;
  marker?: CaptureMarker;
}

interface Turned {
  property: "src" | "canvasSrc";
  shown: string;
  storeId: string;
}

/** Takes a field's photo with the phone's camera, or lets the user choose one from its library. */
export async function takePhoto(form: OpenForm, field: MediaField, fromLibrary = false): Promise<void> {
  const picture = await takePicture({
    source: fromLibrary ? "library" : "camera",
    longEdge: longEdgeOf(field.initialSettings),
    quality: Config.photoQuality,
    saveToPhotoAlbum: Config.saveToPhotoAlbum,
  });
  if (!picture) return;
  await inTurn(form, field, async () => {
    const { storeId, marker } = await storePicture(picture, !fromLibrary);
    await keepPhoto(form, field, storeId, marker);
  });
}

/** Makes a chosen or dropped file the photo of a field. False when it can't be one. */
export async function savePhoto(form: OpenForm, field: MediaField, image?: File): Promise<boolean> {
  if (!image?.type.startsWith("image/") || image.size > LARGEST_FILE) return refuse();
  try {
    await inTurn(form, field, async () => {
      const longEdge = longEdgeOf(field.initialSettings);
      const storeId = await FileService.resizeImageAndSave(image, longEdge, longEdge, "jpeg");
      await keepPhoto(form, field, storeId, await readMarker(image));
    });
    return true;
  } catch (error) {
    if (error instanceof UnreadablePictureError) return refuse();
    throw error;
  }
}

/**
 * Turns a photo and what is drawn on it a quarter to the left, each in its own file. They change together, and nobody
 * draws meanwhile.
 */
export async function rotatePhoto(form: OpenForm, field: MediaField): Promise<void> {
  await storeUnderMask(form, "Loading...", () => inTurn(form, field, () => turnAll(form, field)));
}

/** How long the longer side of a field's photos may be, in pixels. */
export function longEdgeOf(settings: Readonly<Settings> = {}): number {
  return Number(settings.longEdge) || Config.photoLongEdge;
}

/** Stores what the camera has returned. A new picture comes with its place and time. */
export async function storePicture(picture: string, isNew: boolean): Promise<StoredPicture> {
  const marker = isNew ? await currentMarker() : undefined;
  const isContent = picture.startsWith("data:");
  const storeId = await (isContent
    ? FileService.save(null, picture)
    : FileService.saveFromFile(null, picture));
  return { storeId, marker };
}

/** Makes a stored picture the photo of a field. What was drawn on the old one goes with it. */
export async function keepPhoto(
  form: OpenForm,
  field: MediaField,
  storeId: string,
  marker?: CaptureMarker,
): Promise<void> {
  saveFileParams(form, field, "src", storeId, marker);
  if (field instanceof DrawingField) clearCanvas(form, field, "canvasSrc");
  await showFile(form, field, storeId);
}

function refuse(): false {
  UI.ghostMsg("Invalid upload.");
  return false;
}

function readMarker(image: File): Promise<PhotoMarker | undefined> {
  return new Promise((resolve) => getMarkerFromEXIF(image, resolve));
}

async function turnAll(form: OpenForm, field: MediaField): Promise<void> {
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
  if (field instanceof DrawingField) field.turnNotes();
}

async function turn(
  { naturalWidth: width, naturalHeight: height }: MediaField,
  property: Turned["property"],
  address: string,
): Promise<Turned> {
  // What is shown is turned next: without loss, so that four turns don't wear the photo out.
  const lossless = await turnImage(address, { width, height }, "png");
  const stored = property === "src" ? await turnImage(address, { width, height }, "jpeg") : lossless;
  return { property, shown: await blobToDataURL(lossless), storeId: await FileService.save(null, stored) };
}
