import { Refusal } from "../base/Refusal.ts";
import { number } from "../base/schemas.ts";
import { FairTurns } from "../store/FairTurns.ts";
import { openPicture } from "./openPicture.ts";

const LONGEST_SIDE = 4000;
const USUAL_QUALITY = 80;
/** In seconds. */
const LONGEST_WORK = 20;

/**
 * Sign-ins and all files need one of the same four helpers, so pictures leave one free. A company that asks for many large
 * ones waits for itself, and not the others for it.
 */
const turns = new FairTurns(3, 2);
const formats = ["jpeg", "png", "webp", "gif"];

/** What can be added to a picture's address. `w` and `h` mean the same as `maxwidth` and `maxheight`. */
export const pictureLimits = { w: number, h: number, maxwidth: number, maxheight: number, quality: number };

type Limits = { [Name in keyof typeof pictureLimits]?: number } & {
  /** Fills both limits, and cuts off what is beyond them. */
  crop: boolean;
};

/**
 * A picture within limits, upright and never enlarged; nothing without limits, or when it is no picture of pixels.
 * @param tenantId The company that it belongs to.
 */
export async function resizePicture(
  pathOrBytes: string | Uint8Array,
  limits: Limits,
  tenantId: string,
): Promise<{ bytes: Buffer; type: string } | undefined> {
  const width = within(limits.w ?? limits.maxwidth, LONGEST_SIDE);
  const height = within(limits.h ?? limits.maxheight, LONGEST_SIDE);
  const quality = within(limits.quality, 100);
  if (!width && !height && !quality) return undefined;
  const size =
    limits.crop && width && height
      ? ({ width, height, fit: "cover" } as const)
      : ({ width: width ?? LONGEST_SIDE, height: height ?? LONGEST_SIDE, fit: "inside" } as const);

  return turns.take(async () => {
    const opened = await openPicture(pathOrBytes).catch(unlessRefused);
    if (!opened || !formats.includes(opened.metadata.format)) return undefined;
    const { picture, metadata } = opened;
    const format = metadata.hasAlpha ? "webp" : "jpeg";
    const bytes = await picture
      .timeout({ seconds: LONGEST_WORK })
      .resize({ ...size, withoutEnlargement: true })
      .toFormat(format, { quality: quality ?? USUAL_QUALITY })
      .toBuffer()
      .catch(refuseLong);
    return { bytes, type: `image/${format}` };
  }, tenantId);
}

function refuseLong(error: Error): never {
  throw error.message.startsWith("timeout")
    ? new Refusal(413, "This picture is too large to be shown.")
    : error;
}

/** What can't be read is no picture. */
function unlessRefused(error: unknown): undefined {
  if (error instanceof Refusal) throw error;
}

function within(value: number | undefined, most: number): number | undefined {
  return value && value > 0 ? Math.min(Math.ceil(value), most) : undefined;
}
