import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import sharp, { type ResizeOptions } from "sharp";
import { joinMedia } from "../../src/base/templates/fieldMedia.ts";
import type { PageComponent } from "../../src/base/templates/PageComponent.ts";
import { openPicture } from "../files/openPicture.ts";
import type { FileRef } from "../forms/Form.ts";

/** A picture, by the names of its files. */
export interface Drawing {
  fileId: string;
  /** What is drawn on it, in a picture of its own. */
  layerId?: string;
  /** What stands for a video where it can't be played. */
  previewId?: string;
}

/**
 * The pictures among the files of a field, of which a document has several until somebody has chosen one. A signature is
 * a layer without a picture below it, unless the template has put one there.
 */
export function drawingsIn(files: readonly FileRef[], { itemId }: PageComponent): Drawing[] {
  const isFixed = ({ key }: FileRef) => key === itemId;
  const own = joinMedia(
    files.filter((file) => !isFixed(file)),
    [],
  );
  const contents = own.length > 0 ? own.map((media) => media.files) : [[]];
  return contents.flatMap((content) => {
    const all = [...files.filter(isFixed), ...content];
    const named = (wanted: string) => all.find(({ property = "src" }) => property === wanted)?.fileId;
    const [picture, layerId, previewId] = ["src", "canvasSrc", "thumbSrc"].map(named);
    if (picture) return [{ fileId: picture, layerId, previewId }];
    return layerId ? [{ fileId: layerId }] : [];
  });
}

/** A picture with what is drawn on it, fitted into a size. Without the drawing's file, it stands alone. */
export async function render({ fileId, layerId }: Drawing, folder: string, size: ResizeOptions) {
  const path = join(folder, fileId);
  // The renderer gets the bytes alone: it would take other files that a drawing names from the folder of its path.
  const { picture } = await openPicture(await readFile(path));
  const below = await picture
    .resize({ ...size, fit: "inside" })
    .flatten({ background: "white" })
    .jpeg({ quality: 90 })
    .toBuffer({ resolveWithObject: true });
  const layerPath = layerId && join(folder, layerId);
  if (!layerPath || !existsSync(layerPath)) return below;
  const { width, height } = below.info;
  const layer = await openPicture(await readFile(layerPath));
  const input = await layer.picture.resize(width, height, { fit: "fill" }).png().toBuffer();
  return sharp(below.data).composite([{ input }]).jpeg({ quality: 90 }).toBuffer({ resolveWithObject: true });
}
