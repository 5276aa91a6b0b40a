import type { DataEntry } from "./DataEntry";
import { fieldOf, standsForAllRows } from "./dataKeys";

/** What may follow the key that is looked for: nothing or a dot for values, a hyphen anywhere for sub-keys. */
const FOLLOWING = { values: /^(?:$|\.)/, subKeys: /^(?:-|\..*-)/, all: /^(?:$|[.-])/ };
export type Wanted = keyof typeof FOLLOWING;

/**
 * Finds the entries of a document's data. They stay a plain list in the order in which they came, which may
 * hold a key several times until a conflict is resolved.
 */
export class DataIndex {
  readonly #byKey = new Map<string, DataEntry[]>();
  /** The entries of each field in all its rows. */
  readonly #byField = new Map<string, DataEntry[]>();
  readonly #places = new Map<DataEntry, number>();
  /** Which fields earlier questions led to. */
  #answers = new Map<string, string[]>();
  #lastPlace = 0;
  /** How many rows lie under each path that ends with a dot: many for "tbl.", none for the row "tbl.0.". */
  #rowCounts: ReadonlyMap<string, number> | undefined;

  constructor(readonly entries: DataEntry[]) {
    for (const entry of entries) this.#take(entry);
  }

  /** False when the list was changed by others. */
  describes(entries: readonly DataEntry[]): boolean {
    return entries === this.entries && entries.length === this.#places.size;
  }

  find(key: string): DataEntry | undefined {
    return this.#byKey.get(key)?.[0];
  }

  /** In the order of the list. A key without a row index stands for all rows. */
  findAll(key: string, wanted: Wanted): DataEntry[] {
    const field = fieldOf(key);
    const found = this.#fieldsUnder(field, wanted)
      .map((other) =>
        standsForAllRows(key)
          ? (this.#byField.get(other) ?? [])
          : this.#inRowOf(key, other, other.slice(field.length)),
      )
      .filter((entries) => entries.length);
    if (found.length < 2) return found[0]?.slice() ?? [];
    return found.flat().sort((a, b) => this.#placeOf(a) - this.#placeOf(b));
  }

  /** The rows under a path like "tbl.", up to the last one; undefined when nothing begins so. */
  countRows(path: string): number | undefined {
    this.#rowCounts ??= countRows(this.entries);
    return this.#rowCounts.get(path);
  }

  add(entry: DataEntry): void {
    this.entries.push(entry);
    this.#take(entry);
  }

  remove(entry: DataEntry): void {
    removeFrom(this.entries, entry);
    removeFrom(this.#byKey.get(entry.k) ?? [], entry);
    removeFrom(this.#byField.get(fieldOf(entry.k)) ?? [], entry);
    this.#places.delete(entry);
    this.#rowCounts = undefined;
  }

  #take(entry: DataEntry): void {
    this.#places.set(entry, ++this.#lastPlace);
    this.#rowCounts = undefined;
    addTo(this.#byKey, entry.k, entry);
    const isNewField = addTo(this.#byField, fieldOf(entry.k), entry);
    if (isNewField && this.#answers.size) this.#answers = new Map();
  }

  #fieldsUnder(field: string, wanted: Wanted): string[] {
    const question = `${wanted} ${field}`;
    const known = this.#answers.get(question);
    if (known) return known;
    const fields = [...this.#byField.keys()].filter(
      (other) => other.startsWith(field) && FOLLOWING[wanted].test(other.slice(field.length)),
    );
    this.#answers.set(question, fields);
    return fields;
  }

  /** Without further rows below the key, the rest is the same in every row. */
  #inRowOf(key: string, field: string, rest: string): DataEntry[] {
    if (!rest.includes("#")) return this.#byKey.get(key + rest) ?? [];
    const start = key + rest[0];
    return (this.#byField.get(field) ?? []).filter((entry) => entry.k.startsWith(start));
  }

  #placeOf(entry: DataEntry): number {
    return this.#places.get(entry) ?? 0;
  }
}

function countRows(entries: readonly DataEntry[]): Map<string, number> {
  const counts = new Map<string, number>();
  for (const { k } of entries) {
    for (let end = k.indexOf(".") + 1; end > 0; end = k.indexOf(".", end) + 1) {
      const path = k.slice(0, end);
      const next = k.indexOf(".", end);
      const row = next < 0 ? Number.NaN : Number(k.slice(end, next));
      counts.set(path, Math.max(counts.get(path) ?? 0, Number.isNaN(row) ? 0 : row + 1));
    }
  }
  return counts;
}

/** Whether the name is new. */
function addTo(lists: Map<string, DataEntry[]>, name: string, entry: DataEntry): boolean {
  const list = lists.get(name);
  if (list) list.push(entry);
  else lists.set(name, [entry]);
  return !list;
}

function removeFrom(list: DataEntry[], entry: DataEntry): void {
  const index = list.indexOf(entry);
  if (index >= 0) list.splice(index, 1);
}
