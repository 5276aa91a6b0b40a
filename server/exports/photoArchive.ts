import { createReadStream } from "node:fs";
import { stat } from "node:fs/promises";
import { extname, join } from "node:path";
import { Readable } from "node:stream";
import { Zip, ZipPassThrough } from "fflate";
import { translateKey } from "../../src/base/templates/translateKeys.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { Refusal } from "../http/Refusal.ts";
import { fileNameOf, type PlannedFile } from "./Export.ts";
import type { ExportedForm } from "./ExportedForm.ts";
import { fieldsOf } from "./fieldsOf.ts";

export const ARCHIVE_TYPE = "application/zip";
/** An archive can't tell larger sizes. */
const MOST_BYTES = 2 ** 32 - 2 ** 20;

export interface Archive {
  entries: readonly { name: string; path: string }[];
}

/** A document's photos, drawings and videos in one archive, numbered and named after their fields. */
export function photoArchive(form: ExportedForm, folder: string): PlannedFile {
  const fields = fieldsOf(form.pages());
  const photos = form.files.filter(
    ({ key, property = "src" }) => property === "src" && fields.has(removeKeyIndices(key)),
  );
  if (!photos.length) throw new Refusal(404, `"${form.title.slice(0, 60)}" has no photos.`);
  const keys = new Map<string, string>();
  for (const { fileId = "", key } of photos) if (!keys.has(fileId)) keys.set(fileId, key);
  const entries = Array.from(keys, ([fileId, key], index) => {
    const field = translateKey(form.template.keyMap, key, "key", "name", false);
    const name = fileNameOf(`${index + 1} ${field}`, extname(fileId).slice(1));
    return { name, path: join(folder, fileId) };
  });
  return { name: fileNameOf(form.title, "zip"), type: ARCHIVE_TYPE, content: { entries } };
}

/** The bytes as they come: no more than one piece of a file is in memory. */
export async function readArchive({ entries }: Archive): Promise<Readable> {
  const sizes = await Promise.all(entries.map(async ({ path }) => (await stat(path)).size));
  if (sizes.reduce((sum, size) => sum + size, 0) > MOST_BYTES) throw new Error("These files are too large.");
  return Readable.from(pack(entries));
}

/** Photos and videos are compressed already. */
async function* pack(entries: Archive["entries"]): AsyncGenerator<Uint8Array> {
  const ready: Uint8Array[] = [];
  const zip = new Zip((error, bytes) => {
    if (error) throw error;
    ready.push(bytes);
  });
  for (const { name, path } of entries) {
    const entry = new ZipPassThrough(name);
    zip.add(entry);
    for await (const bytes of createReadStream(path)) {
      entry.push(bytes);
      yield* ready.splice(0);
    }
    entry.push(new Uint8Array(), true);
  }
  zip.end();
  yield* ready;
}
