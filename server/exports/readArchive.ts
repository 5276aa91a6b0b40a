import { createReadStream } from "node:fs";
import { stat } from "node:fs/promises";
import { extname, join } from "node:path";
import { Readable } from "node:stream";
import { Zip, ZipPassThrough } from "fflate";
import type { Drawing } from "./drawings.ts";
import { type Picture, withTexts } from "./notesOnPictures.ts";
import { fileNameOf } from "./PlannedFile.ts";
import type { Archive } from "./photoArchive.ts";
import { render } from "./render.ts";

/** An archive can't tell larger sizes. */
const MOST_BYTES = 2 ** 32 - 2 ** 20;
/** In pixels: photos that were drawn on are made anew. */
const LARGEST = { width: 4000, height: 4000, withoutEnlargement: true };

/** The bytes as they come: no more than one piece of a file is in memory. */
export async function readArchive({ entries, folder }: Archive): Promise<Readable> {
  const sizes = await Promise.all(entries.map(async ({ fileId }) => (await stat(join(folder, fileId))).size));
  if (sizes.reduce((sum, size) => sum + size, 0) > MOST_BYTES) throw new Error("These files are too large.");
  return Readable.from(pack(entries, folder));
}

/** Photos and videos are compressed already. */
async function* pack(entries: Archive["entries"], folder: string): AsyncGenerator<Uint8Array> {
  const ready: Uint8Array[] = [];
  const zip = new Zip((error, bytes) => {
    if (error) throw error;
    ready.push(bytes);
  });
  for await (const [name, source] of filesOf(entries, folder)) {
    const entry = new ZipPassThrough(name);
    zip.add(entry);
    for await (const bytes of source) {
      entry.push(bytes);
      yield* ready.splice(0);
    }
    entry.push(new Uint8Array(), true);
  }
  zip.end();
  yield* ready;
}

/** Where a drawing can't be put on its picture, both leave as they are. */
async function* filesOf(
  entries: Archive["entries"],
  folder: string,
): AsyncGenerator<[name: string, bytes: Iterable<Uint8Array> | AsyncIterable<Uint8Array>]> {
  for (const { name, ...drawing } of entries) {
    const { fileId, layerId, isLayer, notes = [] } = drawing;
    const isDrawn = layerId || isLayer || notes.length > 0;
    const whole = isDrawn && (await drawn(drawing, folder).catch(() => undefined));
    if (whole) yield [fileNameOf(name, "jpg"), [whole.data]];
    else
      for (const [part, id] of Object.entries({ [name]: fileId, [`${name} drawing`]: layerId }))
        if (id) yield [fileNameOf(part, extname(id).slice(1)), createReadStream(join(folder, id))];
  }
}

async function drawn(drawing: Drawing, folder: string): Promise<Picture> {
  return withTexts(await render(drawing, folder, LARGEST), drawing.notes ?? []);
}
