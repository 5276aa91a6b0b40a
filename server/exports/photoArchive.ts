import { controlType } from "../../src/base/templates/controlTypes.ts";
import { translateKey } from "../../src/base/templates/translateKeys.ts";
import { Refusal } from "../base/Refusal.ts";
import type { Drawing } from "./drawings.ts";
import type { ExportedForm } from "./ExportedForm.ts";
import { fileNameOf, type PlannedFile } from "./PlannedFile.ts";

export const ARCHIVE_TYPE = "application/zip";

/** A picture that has been drawn on leaves as one file with its drawing and notes. */
export interface Archive {
  entries: readonly ({ name: string } & Drawing)[];
  /** Where the files are. */
  folder: string;
}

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
