import type { Archive } from "./photoArchive.ts";
import type { Print } from "./printForm.ts";
import type { Workbook } from "./workbook.ts";

/** A file whose values have been checked and read. */
export interface PlannedFile {
  name: string;
  type: string;
  content: Print | Archive | Workbook;
}

/** In bytes: file systems take no more. */
const LONGEST_NAME = 255;

/** A name that every file system takes. */
export function fileNameOf(title: string, extension: string): string {
  const safe = title.toWellFormed().replace(/[\p{Cc}<>:"/\\|?*\s]+/gu, " ");
  const name = safe.replace(/^[. ]+/, "").trim() || "Document";
  return `${withoutMiddle(name, LONGEST_NAME - extension.length - 1)}.${extension}`;
}

/** Numbers and dates, which tell a document from others, stand at the ends of its title. */
function withoutMiddle(text: string, mostBytes: number): string {
  const bytes = Buffer.from(text);
  if (bytes.length <= mostBytes) return text;
  const half = Math.floor((mostBytes - Buffer.byteLength("…")) / 2);
  // A character that was cut in two is read as "\uFFFD".
  return `${bytes.subarray(0, half)}…${bytes.subarray(-half)}`.replaceAll("\uFFFD", "");
}
