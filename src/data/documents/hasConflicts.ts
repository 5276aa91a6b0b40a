import { firstFiles, firstValues } from "../../base/entries/firstContents";
import type { AbstractForm } from "./AbstractForm";

/** Whether a value or file is there more than once, and the user has yet to say which one holds. */
export function hasConflicts(
  { data, files }: Pick<AbstractForm, "data" | "files">,
  isClosed: (dataKey: string) => boolean = () => false,
): boolean {
  const values = data.filter(({ k }) => !isClosed(k));
  const media = files.filter(({ key }) => !isClosed(key));
  const areUnique = firstValues(values).length === values.length && firstFiles(media).length === media.length;
  return !areUnique || media.some(({ option }) => option !== undefined);
}
