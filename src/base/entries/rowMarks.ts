import type { DataEntry } from "./DataEntry";
import { namedPath, nameOfPlace, type RowNames } from "./rowNames";

/**
 * Gives a row its name as a value of its own, which goes wherever the row goes. So names find their way while documents are put
 * together. Devices may also have such entries from an earlier version, with the place where each row stood.
 */
export const MARK = "$row";

/** Said in that version which document the entries belonged to. */
const MARKED = "$rows";

/** Whether an entry is no value of the document. */
export function isMark({ k }: DataEntry): boolean {
  return k === MARKED || k.endsWith(`.${MARK}`);
}

/** The names that marks give to rows. Parts that show the rows of others have the names of these. */
export function namesIn(marks: readonly DataEntry[], partOf = (part: string) => part): RowNames {
  const names: RowNames = {};
  // A row's path begins with those of the rows around it.
  for (const { k, v } of marks.toSorted((one, other) => one.k.length - other.k.length)) {
    const path = k.slice(0, -MARK.length);
    const end = path.lastIndexOf(".", path.length - 2);
    const part = partOf(namedPath(names, path.slice(0, end + 1)).slice(0, -1));
    names[part] ??= [];
    names[part][Number(path.slice(end + 1, -1))] ??= String(v);
  }
  for (const [part, list] of Object.entries(names))
    names[part] = Array.from(list, (name, place) => name ?? nameOfPlace(place));
  return names;
}

/** The names of rows that were marked with their former places: "items.3.". */
export function namesOfMarked(data: readonly DataEntry[]): RowNames | undefined {
  const marks = data.filter(({ k, v }) => k.endsWith(`.${MARK}`) && typeof v === "string");
  if (!marks.length) return undefined;
  return namesIn(marks.map(({ k, v }) => ({ k, v: `#${String(v).split(".").at(-2)}` })));
}
