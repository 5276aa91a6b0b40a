import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import sharp, { type ResizeOptions } from "sharp";
import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { joinMedia } from "../../src/base/templates/fieldMedia.ts";
import { type DrawingNote, readNotes } from "../../src/base/templates/noteList.ts";
import type { PageComponent } from "../../src/base/templates/PageComponent.ts";
import { tryParseJson } from "../../src/base/text/tryParseJson.ts";
import { openPicture } from "../files/openPicture.ts";
import type { FileRef } from "../forms/Form.ts";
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
 * The pictures among the files of a field, of which a document has several until somebody has chosen one. A signature is
 * a layer without a picture below it, unless the template has put one there.
 */
export function drawingsIn(
  files: readonly FileRef[],
  notes: readonly DataEntry[],
  { itemId }: PageComponent,
): Drawing[] {
  const isFixed = ({ key }: FileRef) => key === itemId;
  const own = joinMedia(
    files.filter((file) => !isFixed(file)),
    notes,
  );
  const contents: typeof own = own.length > 0 ? own : [{ key: "", files: [] }];
  return contents.flatMap((content): Drawing[] => {
    const all = [...files.filter(isFixed), ...content.files];
    const named = (wanted: string) => all.find(({ property = "src" }) => property === wanted)?.fileId;
    const [picture, layerId, previewId] = ["src", "canvasSrc", "thumbSrc"].map(named);
    const pinned = { notes: readNotes(tryParseJson(String(content.notes))) };
    if (picture) return [{ fileId: picture, layerId, previewId, ...pinned }];
    return layerId ? [{ fileId: layerId, isLayer: true, ...pinned }] : [];
  });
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
