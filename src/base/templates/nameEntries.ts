import type { KeyMapRow } from "./KeyMapRow";

type Settings = Record<string, unknown>;

/** A row as documents hold it, with the name of each of its blocks. */
export interface NamedRow {
  row: Readonly<Settings>;
  entries: readonly (readonly [name: string, entry: Readonly<Settings>])[];
}

interface NamedRows {
  rows: readonly NamedRow[];
  /** All names, in the order in which they appear. */
  names: readonly string[];
}

/**
 * Finds the block that each entry of a row belongs to. After the first row, an entry without a name has that of the
 * same place. Nothing when the first row itself lacks one.
 */
export function nameEntries(rows: readonly Readonly<Settings>[], itemsName: string): NamedRows | undefined {
  const names: string[] = [];
  const named: NamedRow[] = [];
  for (const row of rows) {
    const entries: [string, Readonly<Settings>][] = [];
    for (const [place, entry] of entriesOf(row, itemsName).entries()) {
      if (!entry) continue;
      const name = entry.name ?? (named.length > 0 ? names[place] : undefined);
      if (name === undefined || name === "") return undefined;
      entries.push([String(name), entry]);
      if (!names.includes(String(name))) names.push(String(name));
    }
    named.push({ row, entries });
  }
  return { rows: named, names };
}

/** Documents leave out what is empty: a list can have gaps. */
export function entriesOf(
  row: Readonly<Settings>,
  itemsName: string,
): readonly (Readonly<Settings> | undefined)[] {
  const entries = row[itemsName];
  return Array.isArray(entries) ? Array.from(entries) : [];
}

/** The data keys that name the blocks of measurement tables, without row indices: "tests.samples.name". */
export function blockNames(keyMap: readonly Pick<KeyMapRow, "key">[]): ReadonlySet<string> {
  const keys = new Set(keyMap.map(({ key }) => key));
  const holdsValues = (path: string) => keys.has(`${path}_`) || keys.has(`${path}measurements._`);
  return new Set([...keys].filter((key) => key.endsWith(".name") && holdsValues(key.slice(0, -4))));
}
