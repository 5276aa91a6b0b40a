import type { Archive } from "./photoArchive.ts";
import type { Print } from "./printForm.ts";
import type { Workbook } from "./workbook.ts";

/** A file whose values have been checked and read. */
export interface PlannedFile {
  name: string;
  type: string;
  content: Print | Archive | Workbook;
}

/** A name that every file system takes. */
export function fileNameOf(title: string, extension: string): string {
  const safe = title.toWellFormed().replace(/[\p{Cc}<>:"/\\|?*\s]+/gu, " ");
  return `${[...safe.replace(/^[. ]+/, "")].slice(0, 60).join("").trim() || "Document"}.${extension}`;
}
