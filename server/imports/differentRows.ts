import { pageOf, type RowsOrder } from "../dataViews/makeRows.ts";
import type { Item } from "../records/Item.ts";
import type { Database } from "../store/Database.ts";

interface Input {
  order: RowsOrder;
  /** The fields that matter. */
  names: readonly string[];
}

/** Runs in a reader's thread: what the rows of a data view hold, each combination of values once. */
export function answer(database: Database, { order, names }: Input): Item[] {
  const different = new Map<string, Item>();
  for (const row of pageOf(database, order).rows) {
    const values = names.map((name) => [name, row[name]]);
    different.set(JSON.stringify(values), Object.fromEntries(values));
  }
  return [...different.values()];
}
