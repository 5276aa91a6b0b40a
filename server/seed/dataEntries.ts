import type { DataEntry } from "../../src/base/entries/DataEntry.ts";

type Value = string | number | boolean | Values | Values[];
export interface Values {
  [key: string]: Value;
}

/** Values written as they belong together, as the entries that a document stores: "findings.0.pieces". */
export function dataEntries(values: Values, path = ""): DataEntry[] {
  return Object.entries(values).flatMap(([key, value]) => {
    const k = path + key;
    if (Array.isArray(value)) return value.flatMap((row, index) => dataEntries(row, `${k}.${index}.`));
    return typeof value === "object" ? dataEntries(value, `${k}-`) : [{ k, v: value }];
  });
}
