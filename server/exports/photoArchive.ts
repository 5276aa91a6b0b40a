import { readFile } from "node:fs/promises";
import { extname, join } from "node:path";
import { zipSync } from "fflate";
import { translateKey } from "../../src/base/templates/translateKeys.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import type { FileStore } from "../files/openFileStore.ts";
import { Refusal } from "../http/Refusal.ts";
import { fileNameOf, type PlannedFile } from "./Export.ts";
import type { ExportedForm } from "./ExportedForm.ts";
import { fieldsOf } from "./fieldsOf.ts";

/** A document's photos, drawings and videos in one archive, numbered and named after their fields. */
export function photoArchive(form: ExportedForm, files: FileStore): PlannedFile {
  const fields = fieldsOf(form.pages());
  const photos = form.files.filter(({ key }) => fields.has(removeKeyIndices(key)));
  if (!photos.length) throw new Refusal(404, `"${form.title.slice(0, 60)}" has no photos.`);
  return {
    name: fileNameOf(form.title, "zip"),
    type: "application/zip",
    async write() {
      const entries = photos.map(async ({ key, fileId = "" }, index) => {
        const field = translateKey(form.template.keyMap, key, "key", "name", false);
        const name = fileNameOf(`${index + 1} ${field}`, extname(fileId).slice(1));
        return [name, await readFile(join(files.folder, fileId))] as const;
      });
      // They are compressed already.
      return zipSync(Object.fromEntries(await Promise.all(entries)), { level: 0 });
    },
  };
}
