import type { DataEntry } from "../entries/DataEntry";

/** How the key of the name ends that is stored beside a value. */
export const NAME = "-display";

/** What a name reads. "colour-display" stands for the value itself where no other name is stored beside it. */
export function namesOrValues(
  name: string,
  entriesOf: (name: string) => readonly DataEntry[],
): readonly DataEntry[] {
  const entries = entriesOf(name);
  if (!name.endsWith(NAME)) return entries;
  const named = new Set(entries.map(({ k }) => k));
  const values = entriesOf(name.slice(0, -NAME.length)).map(({ k, v }) => ({ k: k + NAME, v }));
  return [...entries, ...values.filter(({ k }) => !named.has(k))];
}
