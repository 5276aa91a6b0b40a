import { clamp } from "../../base/numbers/clamp";
import type { Size } from "../../base/numbers/scale";

/** Width to height of a camera's tile. */
export const PARTICIPANT_RATIO = 4 / 3;

export function columnsFor(tiles: number, { width, height }: Size): number {
  const root = Math.sqrt(PARTICIPANT_RATIO * tiles);
  return clamp(width >= height ? Math.ceil(root) : Math.floor(root), 1, tiles);
}

/** The largest picture of this ratio that fits into a tile. */
export function pictureSize(ratio: number, { width, height }: Size): Size {
  return {
    width: Math.floor(Math.min(height * ratio, width)),
    height: Math.floor(Math.min(width / ratio, height)),
  };
}

/** Where to draw a video so that it covers a canvas, centered and cropped. */
export function coverBox(video: Size, canvas: Size): [x: number, y: number, width: number, height: number] {
  const factor = Math.max(canvas.width / video.width, canvas.height / video.height);
  const width = Math.max(canvas.width, Math.floor(video.width * factor));
  const height = Math.max(canvas.height, Math.floor(video.height * factor));
  return [Math.floor((canvas.width - width) / 2), Math.floor((canvas.height - height) / 2), width, height];
}
