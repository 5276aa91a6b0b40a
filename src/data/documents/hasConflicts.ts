import type { DataEntry } from "../../base/entries/DataEntry";
import type { FileRef } from "../files/FileRef";

/** Whether a value or file is there more than once: the user has yet to say which one holds. */
export function hasConflicts({
  data,
  files,
}: {
  data: readonly DataEntry[];
  files: readonly FileRef[];
}): boolean {
  const keys = data.map(({ k }) => k);
  const fileKeys = files.map(({ key, property = "src" }) => `${key} ${property}`);
  const areUnique = new Set(keys).size === keys.length && new Set(fileKeys).size === fileKeys.length;
  return !areUnique || files.some(({ option }) => option !== undefined);
}
