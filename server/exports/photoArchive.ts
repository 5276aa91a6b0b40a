import { createReadStream } from "node:fs";
import { stat } from "node:fs/promises";
import { extname, join } from "node:path";
import { Readable } from "node:stream";
import { Zip, ZipPassThrough } from "fflate";
import { controlType } from "../../src/base/templates/controlTypes.ts";
import { translateKey } from "../../src/base/templates/translateKeys.ts";
import { Refusal } from "../base/Refusal.ts";
import { type Drawing, render } from "./drawings.ts";
import type { ExportedForm } from "./ExportedForm.ts";
import { type Picture, withTexts } from "./notesOnPictures.ts";
import { fileNameOf, type PlannedFile } from "./PlannedFile.ts";

export const ARCHIVE_TYPE = "application/zip";
/** An archive can't tell larger sizes. */
const MOST_BYTES = 2 ** 32 - 2 ** 20;

/** A picture that has been drawn on leaves as one file with its drawing and notes. */
export interface Archive {
  entries: readonly ({ name: string } & Drawing)[];
  /** Where the files are. */
  folder: string;
}

/** In pixels: photos that were drawn on are made anew. */
const LARGEST = { width: 4000, height: 4000, withoutEnlargement: true };

/** A document's photos, drawings and videos in one archive, numbered and named after their fields. */
export function photoArchive(form: ExportedForm, folder: string): PlannedFile {
  const reader = form.read("screen");
  const drawings = new Map<string, { key: string; drawing: Drawing }>();
  for (const part of reader.allIn(reader.partsOf(form.pages()))) {
    const { component, place } = part;
    const files = controlType(component.xtype).dataType === "file" ? reader.filesOf(part) : [];
    if (files.every(({ key }) => key === component.itemId)) continue; // only the template's own
    const isRepeated = reader.form.repeaters.toSource(place) !== place;
    const drawing = reader.drawingOf(part);
    if (!drawing) continue;
    const name = `${drawing.fileId} ${drawing.layerId}`;
    if (!isRepeated || !drawings.has(name)) drawings.set(name, { key: place, drawing });
  }
  if (!drawings.size) throw new Refusal(404, `"${form.title.slice(0, 60)}" has no photos.`);
  const entries = Array.from(drawings.values(), ({ key, drawing }, index) => {
    const field = translateKey(form.template.keyMap, key, "key", "name", false);
    return { name: `${index + 1} ${field}`, ...drawing };
  });
  return { name: fileNameOf(form.title, "zip"), type: ARCHIVE_TYPE, content: { entries, folder } };
}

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
