import { clock } from "../../base/dates/clock";
import { raise } from "../../base/events/raise";
import { type Coordinates, DMS2DD } from "../../base/numbers/coordinates";
import { type Size, scale } from "../../base/numbers/scale";
import { getMimeType } from "../../base/transfer/files";
import { readPositionTags } from "../../platform/exif";
import { Config } from "../settings/Config";

/** Where a photo was taken; empty when it doesn't say. */
export interface PhotoMarker {
  location?: { coordinates: Coordinates };
}

const LONGEST_WAIT_FOR_POSITION = 1000;

/** The image's own size, reduced to fit. */
export function scaleImage(image: HTMLImageElement, maxWidth: number, maxHeight: number): Size {
  return scale(image.naturalWidth, image.naturalHeight, maxWidth, maxHeight);
}

/** Succeeds with the picture reduced to fit, or with the very source when it fits already. */
export function resizeImage(
  source: string,
  maxWidth: number,
  maxHeight: number,
  format: string | undefined,
  success: (source: string) => void,
  failure: () => void,
): void {
  const resize = async () => {
    const image = await loadImage(source);
    const size = scaleImage(image, maxWidth, maxHeight);
    const fits = size.width === image.naturalWidth && size.height === image.naturalHeight;
    // Bitmaps are not compressed: they are always written anew.
    return fits && getMimeType(source) !== "image/bmp" ? source : draw(image, size, size, format);
  };
  resize().then(success, failure);
}

/** Succeeds with a picture of exactly this size, filled by the middle of the source. */
export function resizeAndCrop(
  source: string,
  width: number,
  height: number,
  format: string | undefined,
  success: (dataURL: string) => void,
  failure: () => void,
): void {
  const crop = async () => {
    const image = await loadImage(source);
    const cover = scale(image.naturalWidth, image.naturalHeight, width, height, true);
    return draw(image, cover, { width, height }, format);
  };
  crop().then(success, failure);
}

/** The picture, drawn at the given size and turned a quarter to the left. */
export async function turnImage(source: string, { width, height }: Size): Promise<HTMLCanvasElement> {
  const image = await loadImage(source);
  const canvas = document.createElement("canvas");
  canvas.width = height;
  canvas.height = width;
  const context = canvas.getContext("2d")!;
  context.translate(height / 2, width / 2);
  context.rotate(-Math.PI / 2);
  context.drawImage(image, -width / 2, -height / 2, width, height);
  return canvas;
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

async function loadImage(source: string): Promise<HTMLImageElement> {
  const image = new Image();
  image.crossOrigin = "anonymous"; // else a picture of the file storage could be drawn, but not be read again
  image.src = source;
  await image.decode();
  return image;
}

/** Draws the image at the given size into the middle of the frame. */
function draw(image: HTMLImageElement, size: Size, frame: Size, format?: string): string {
  const canvas = document.createElement("canvas");
  canvas.width = frame.width;
  canvas.height = frame.height;
  const left = Math.round((frame.width - size.width) / 2);
  const top = Math.round((frame.height - size.height) / 2);
  canvas.getContext("2d")!.drawImage(image, left, top, size.width, size.height);

  const isJpeg = format === "jpeg" || format === "jpg";
  const type = isJpeg ? "image/jpeg" : format && `image/${format}`;
  const dataURL = canvas.toDataURL(type, isJpeg ? Config.photoQuality / 100 : undefined);
  // What a browser answers when the picture is too large for it, or has no height.
  if (dataURL === "data:,") throw new Error("The picture can't be drawn.");
  return dataURL;
}
