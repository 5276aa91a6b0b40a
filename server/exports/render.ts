import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import sharp, { type ResizeOptions } from "sharp";
import { openPicture } from "../files/openPicture.ts";
import type { Drawing } from "./drawings.ts";
import { type Picture, pinsOn } from "./notesOnPictures.ts";

/** A picture with what is drawn on it and the pins of its notes, fitted into a size. Files that are missing are left out. */
export async function render(
  { fileId, layerId, notes = [] }: Drawing,
  folder: string,
  size: ResizeOptions,
): Promise<Picture> {
  // The renderer gets the bytes alone: it would take other files that a drawing names from the folder of its path.
  const { picture } = await openPicture(await readFile(join(folder, fileId)));
  const below = await picture
    .resize({ ...size, fit: "inside" })
    .flatten({ background: "white" })
    .jpeg({ quality: 90 })
    .toBuffer({ resolveWithObject: true });
  const above = await pinsOn(below.info, notes);
  const layerPath = layerId && join(folder, layerId);
  if (layerPath && existsSync(layerPath)) {
    const { width, height } = below.info;
    const layer = await openPicture(await readFile(layerPath));
    above.unshift({ input: await layer.picture.resize(width, height, { fit: "fill" }).png().toBuffer() });
  }
  if (!above.length) return below;
  return sharp(below.data).composite(above).jpeg({ quality: 90 }).toBuffer({ resolveWithObject: true });
}
