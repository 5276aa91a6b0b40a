import { clock } from "../../base/dates/clock";
import { raise } from "../../base/events/raise";
import { type Coordinates, DMS2DD } from "../../base/numbers/coordinates";
import type { Size } from "../../base/numbers/scale";
import { readPositionTags } from "../../platform/exif";
import { Config } from "../settings/Config";
import type { Redrawing } from "./redraw";
import { redrawPicture } from "./redrawPicture";

/** Where a photo was taken; empty when it doesn't say. */
export interface PhotoMarker {
  location?: { coordinates: Coordinates };
}

const LONGEST_WAIT_FOR_POSITION = 1000;

/** A file, or the address of one. */
type Source = Blob | string;

/** The picture reduced to fit, or the very file when it fits already. A limit of 0 is none. */
export async function resizeImage(source: Source, size: Size, format?: string): Promise<Blob> {
  const picture = await fileOf(source);
  // Bitmaps are not compressed: they are always written anew.
  const keepsFitting = picture.type !== "image/bmp";
  return redrawPicture(picture, { how: "reduce", size, keepsFitting, ...encodingFor(format) });
}

/** A picture of exactly this size, filled by the middle of the source. */
export async function resizeAndCrop(source: Source, size: Size, format?: string): Promise<Blob> {
  return redrawPicture(await fileOf(source), { how: "crop", size, ...encodingFor(format) });
}

/** The picture, drawn at the given size and turned a quarter to the left. */
export async function turnImage(source: Source, size: Size, format?: string): Promise<Blob> {
  return redrawPicture(await fileOf(source), { how: "turn", size, ...encodingFor(format) });
}

/** A copy to be shown in a small place, sharp and with its transparency. */
export async function previewImage(source: Source, size: Size): Promise<Blob> {
  const picture = await fileOf(source);
  const type = picture.type === "image/jpeg" ? picture.type : "image/png";
  return redrawPicture(picture, { how: "reduce", size, type, quality: 0.9 });
}

/** Calls back once: with where the photo was taken, or with nothing when that can't be read within a second. */
export function getMarkerFromEXIF(
  image: string | Blob | HTMLImageElement,
  callback: (marker?: PhotoMarker) => void,
): void {
  const timedOut = new Promise<undefined>((resolve) =>
    clock.setTimeout(() => resolve(undefined), LONGEST_WAIT_FOR_POSITION),
  );
  const marker = readMarker(image).catch((error) => {
    raise({ msg: `The reader of photo positions: ${error}` });
    return undefined;
  });
  Promise.race([marker, timedOut]).then(callback);
}

async function readMarker(image: string | Blob | HTMLImageElement): Promise<PhotoMarker | undefined> {
  const tags = await readPositionTags(image);
  if (!tags) return undefined;
  if (tags.GPSLatitude?.length !== 3 || tags.GPSLongitude?.length !== 3) return {};
  const longitude = toDecimal(tags.GPSLongitude, tags.GPSLongitudeRef);
  const latitude = toDecimal(tags.GPSLatitude, tags.GPSLatitudeRef);
  return { location: { coordinates: [longitude, latitude] } };
}

function toDecimal([degrees, minutes, seconds]: number[], hemisphere = ""): number {
  return DMS2DD(degrees, minutes, seconds, hemisphere);
}

async function fileOf(source: Source): Promise<Blob> {
  if (typeof source !== "string") return source;
  const answer = await fetch(source);
  if (!answer.ok) throw new Error(`The picture can't be read: ${answer.status}`);
  return answer.blob();
}

function encodingFor(format = "png"): Pick<Redrawing, "type" | "quality"> {
  const isJpeg = format === "jpeg" || format === "jpg";
  return isJpeg ? { type: "image/jpeg", quality: Config.photoQuality / 100 } : { type: `image/${format}` };
}
