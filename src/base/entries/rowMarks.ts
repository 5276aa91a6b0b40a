import type { DataEntry } from "./DataEntry";

/**
 * The server keeps values back that a device doesn't need and its user may not see. Where they lie in rows, each of these
 * has an entry under this name, which goes wherever the device moves the row: so the values find their rows again.
 */
const MARK = "$row";

/** Stands for the document, and says what the marks are for. */
const WITHHELD = "$rows";

/** What a device didn't get of a document's rows. */
export interface Withheld {
  /** The document's version. */
  version: string;
  /** The repeated parts whose rows have marks, and the keys that were kept back: both without row indices. */
  parts: readonly string[];
  keys: readonly string[];
}

/** Whether an entry is a mark: it is no value of the document. */
export function isMark({ k }: DataEntry): boolean {
  return k === WITHHELD || k.endsWith(`.${MARK}`);
}

/** @param rows their paths, such as "items.3." */
export function marksFor(withheld: Withheld, rows: Iterable<string>): DataEntry[] {
  return [{ k: WITHHELD, v: withheld }, ...Array.from(rows, (row) => ({ k: row + MARK, v: row }))];
}

/** What the marks in a document say, and where each row was and is; nothing when it has none. */
export function readMarks(data: readonly DataEntry[]) {
  const { v } = data.find(({ k }) => k === WITHHELD) ?? {};
  if (!isWithheld(v)) return undefined;
  const rows = data.flatMap(({ k, v }): [from: string, to: string][] =>
    k.endsWith(`.${MARK}`) && typeof v === "string" ? [[v, k.slice(0, -MARK.length)]] : [],
  );
  return { ...v, rows };
}

function isWithheld(value: unknown): value is Withheld {
  const { version, parts, keys } = Object(value) as Partial<Record<keyof Withheld, unknown>>;
  return typeof version === "string" && Array.isArray(parts) && Array.isArray(keys);
}
