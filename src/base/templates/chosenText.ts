import type { DocumentData } from "../entries/DocumentData";
import { isBlank } from "../values/isEmpty";

/** The items that a field of several choices holds, as one text for the fields that repeat it; nothing for any other. */
export function chosenText(document: Pick<DocumentData, "getRecords">, dataKey: string): string | null {
  const names = new Map<string, unknown>();
  for (const { k, v } of document.getRecords(dataKey)) {
    const [, row] = /^\.(\d+)\._(?:-display)?$/.exec(k.slice(dataKey.length)) ?? [];
    if (row && !isBlank(v) && (k.endsWith("-display") || !names.has(row))) names.set(row, v);
  }
  return names.size > 0 ? [...names.values()].join(", ") : null;
}
