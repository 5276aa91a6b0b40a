import { Refusal } from "../http/Refusal.ts";
import { number } from "../http/schemas.ts";
import { openPicture } from "./openPicture.ts";

const LONGEST_SIDE = 4000;
const USUAL_QUALITY = 80;
const formats = ["jpeg", "png", "webp", "gif"];

/** What can be added to a picture's address. `w` and `h` mean the same as `maxwidth` and `maxheight`. */
export const pictureLimits = { w: number, h: number, maxwidth: number, maxheight: number, quality: number };

type Limits = { [Name in keyof typeof pictureLimits]?: number } & {
  /** Fills both limits, and cuts off what is beyond them. */
  crop: boolean;
};

/** A picture within limits, upright and never enlarged; nothing without limits, or when it is no picture of pixels. */
export async function resizePicture(
  pathOrBytes: string | Uint8Array,
  limits: Limits,
): Promise<{ bytes: Buffer; type: string } | undefined> {
  const width = within(limits.w ?? limits.maxwidth, LONGEST_SIDE);
  const height = within(limits.h ?? limits.maxheight, LONGEST_SIDE);
  const quality = within(limits.quality, 100);
  if (!width && !height && !quality) return undefined;

  const opened = await openPicture(pathOrBytes).catch(unlessRefused);
  if (!opened || !formats.includes(opened.metadata.format)) return undefined;
  const { picture, metadata } = opened;
  const format = metadata.hasAlpha ? "webp" : "jpeg";
  const bytes = await picture
    .resize({ width, height, fit: limits.crop ? "cover" : "inside", withoutEnlargement: true })
    .toFormat(format, { quality: quality ?? USUAL_QUALITY })
    .toBuffer();
  return { bytes, type: `image/${format}` };
}

/** What can't be read is no picture. */
function unlessRefused(error: unknown): undefined {
  if (error instanceof Refusal) throw error;
}

function within(value: number | undefined, most: number): number | undefined {
  return value && value > 0 ? Math.min(Math.ceil(value), most) : undefined;
}
