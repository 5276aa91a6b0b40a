import sharp, { type Metadata } from "sharp";
import { Refusal } from "../base/Refusal.ts";

const MOST_PIXELS = 100_000_000;

// Several pictures are drawn at a time, and each thread of each takes memory of its own.
sharp.concurrency(2);

/**
 * Opens an upright picture of any kind to be drawn anew, and throws where that would take too much memory. Most are read
 * line by line, but some have to be whole in the memory: a megabyte of those can unfold to a gigabyte.
 */
export async function openPicture(pathOrBytes: string | Uint8Array) {
  const picture = sharp(pathOrBytes, { failOn: "none", autoOrient: true });
  const metadata = await picture.metadata();
  if (isReadWhole(metadata) && metadata.width * metadata.height > MOST_PIXELS)
    throw new Refusal(413, "This picture is too large to be shown.");
  return { picture, metadata };
}

function isReadWhole({ isProgressive, format }: Metadata): boolean {
  return isProgressive || format === "gif";
}
