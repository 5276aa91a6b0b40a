import { type Size, scale } from "../../base/numbers/scale";

/** What is to be made of a picture. */
export interface Redrawing {
  /** A side of 0 sets no limit. */
  size: Size;
  /** "reduce" keeps the proportions, "crop" fills the size with the picture's middle, "turn" is a quarter to the left. */
  how: "reduce" | "crop" | "turn";
  /** A MIME type. */
  type: string;
  /** From 0 to 1. */
  quality?: number;
  /** A picture that is small enough already isn't written anew. */
  keepsFitting?: boolean;
}

type Canvas = OffscreenCanvas | HTMLCanvasElement;

/**
 * Draws a picture anew, on the page or in a worker. Returns nothing for one that stays as it is.
 * @param canvas an empty one, of any size
 */
export function redraw<C extends Canvas>(
  picture: CanvasImageSource,
  natural: Size,
  { size, how, type, keepsFitting }: Redrawing,
  canvas: C,
): C | undefined {
  const drawn =
    how === "turn" ? size : scale(natural.width, natural.height, size.width, size.height, how === "crop");
  if (keepsFitting && drawn.width === natural.width && drawn.height === natural.height) return undefined;
  const frame = { reduce: drawn, crop: size, turn: { width: size.height, height: size.width } }[how];
  if (!frame.width || !frame.height) throw new Error("The picture can't be drawn.");
  Object.assign(canvas, frame);

  const context = canvas.getContext("2d", { willReadFrequently: true }) as CanvasRenderingContext2D;
  if (type === "image/jpeg") {
    context.fillStyle = "#fff"; // what is transparent would be stored black
    context.fillRect(0, 0, frame.width, frame.height);
  }
  context.imageSmoothingQuality = "medium";
  if (how === "turn") context.setTransform(0, -1, 1, 0, 0, frame.height);
  const left = how === "crop" ? Math.round((frame.width - drawn.width) / 2) : 0;
  const top = how === "crop" ? Math.round((frame.height - drawn.height) / 2) : 0;
  context.drawImage(picture, left, top, drawn.width, drawn.height);
  return canvas;
}
