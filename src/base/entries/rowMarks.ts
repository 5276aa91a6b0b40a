import type { DataEntry } from "./DataEntry";

/**
 * The server keeps values back that a device doesn't need and its user may not see. In rows, each row gets an entry under
 * this name instead, which goes wherever the device moves the row: so the server finds the row again.
 */
const MARK = "$row";

/** Stands for the document: which of its versions the marks speak of, and of which repeated parts. */
const MARKED = "$rows";

/** What a device has got marks for. */
export interface MarkedParts {
  version: string;
  /** Their keys, without row indices. */
  parts: readonly string[];
}

/** Whether an entry is a mark: it is no value of the document. */
export function isMark({ k }: DataEntry): boolean {
  return k === MARKED || k.endsWith(`.${MARK}`);
}

/** @param rows their paths, such as "items.3." */
export function marksFor(marked: MarkedParts, rows: Iterable<string>): DataEntry[] {
  return [{ k: MARKED, v: marked }, ...Array.from(rows, (row) => ({ k: row + MARK, v: row }))];
}

/** What the marks in a document say; nothing when it has none. */
export function readMarks(data: readonly DataEntry[]) {
  const { v } = data.find(({ k }) => k === MARKED) ?? {};
  if (!isMarkedParts(v)) return undefined;
  const rows = data.flatMap(({ k, v }): [from: string, to: string][] =>
    k.endsWith(`.${MARK}`) && typeof v === "string" ? [[v, k.slice(0, -MARK.length)]] : [],
  );
  return { ...v, rows };
}

function isMarkedParts(value: unknown): value is MarkedParts {
  const { version, parts } = Object(value) as Partial<Record<keyof MarkedParts, unknown>>;
  return typeof version === "string" && Array.isArray(parts);
}
