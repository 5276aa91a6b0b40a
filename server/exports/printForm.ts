import { DATE_FORMAT } from "../../src/base/dates/dates.ts";
import { formatDate } from "../../src/base/dates/formatDate.ts";
import { clockTime } from "../../src/base/dates/timeZone.ts";
import type { ExportedForm } from "./ExportedForm.ts";
import { type Block, outlineOf, type PrintOptions } from "./outlineOf.ts";
import { fileNameOf, type PlannedFile } from "./PlannedFile.ts";

export interface Print {
  title: string;
  subtitle: string;
  blocks: readonly Block[];
  /** Where the pictures are. */
  folder: string;
}

/** A plain PDF of a document: its captions, values, tables and pictures, without the layout of its pages. */
export function printForm(form: ExportedForm, folder: string, options?: PrintOptions): PlannedFile {
  const { title, template } = form;
  const day = formatDate(clockTime(Date.parse(form.form.content.lastChange)), DATE_FORMAT);
  return {
    name: fileNameOf(form.fileName, "pdf"),
    type: "application/pdf",
    content: {
      title,
      subtitle: `${template.name} · ${day}`,
      blocks: outlineOf(form, options),
      folder,
    },
  };
}
