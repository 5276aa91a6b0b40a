import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import sharp, { type ResizeOptions } from "sharp";
import { type DrawingNote, readNotes } from "../../src/base/templates/noteList.ts";
import { tryParseJson } from "../../src/base/text/tryParseJson.ts";
import { openPicture } from "../files/openPicture.ts";
import type { FileRef } from "../records/FormContent.ts";
import { type Picture, pinsOn } from "./notesOnPictures.ts";

/** A picture, by the names of its files. */
export interface Drawing {
  fileId: string;
  /** What is drawn on it, in a picture of its own. */
  layerId?: string;
  /** What stands for a video where it can't be played. */
  previewId?: string;
  /** Nothing lies below what is drawn, as with a signature. */
  isLayer?: boolean;
  notes?: readonly DrawingNote[];
}

/**
 * The picture that the files of a field make. A signature is a layer without a picture below it, unless the template has put
 * one there.
 */
export function drawingIn(files: readonly FileRef[], notes: unknown): Drawing | undefined {
  const named = (wanted: string) => files.find(({ property = "src" }) => property === wanted)?.fileId;
  const [picture, layerId, previewId] = ["src", "canvasSrc", "thumbSrc"].map(named);
  const pinned = { notes: readNotes(tryParseJson(String(notes))) };
  if (picture) return { fileId: picture, layerId, previewId, ...pinned };
  return layerId ? { fileId: layerId, isLayer: true, ...pinned } : undefined;
}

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
