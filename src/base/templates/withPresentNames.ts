import type { DataEntry } from "../entries/DataEntry";
import { removeKeyIndices } from "../text/strings";
import { firstWanted } from "../values/firstWanted";
import { memoize } from "../values/memoize";
import { type ItemsByValue, itemsByValue, type StoredList } from "./itemsByValue";
import type { KeyMapRow } from "./KeyMapRow";

const NAME = "-display";
const MOST_LISTS = 100;

/**
 * What a template proposes for new documents, with the names that the items of lists have now. From then on a document keeps
 * its names, whatever becomes of the lists.
 */
export function withPresentNames(
  data: readonly DataEntry[],
  keyMap: readonly KeyMapRow[],
  listOf: (listId: string) => StoredList | undefined,
): DataEntry[] {
  const bindings = new Map(keyMap.map(({ key, listReference }) => [key, listReference]));
  const stored = new Map(data.map(({ k, v }) => [k, v]));
  const itemsOf = memoize((listId): ItemsByValue => itemsByValue(listOf(listId)), MOST_LISTS);
  return data.map((entry) => {
    const owner = entry.k.endsWith(NAME) ? entry.k.slice(0, -NAME.length) : "";
    const binding = bindings.get(removeKeyIndices(owner));
    if (binding?.type !== "user") return entry;
    const found = itemsOf(binding.listId).get(String(stored.get(owner))) ?? [];
    const filterValue = stored.get(`${owner}-filter`);
    const item = firstWanted(found, [({ t }) => t === entry.v, ({ f }) => f === filterValue]);
    return item?.t ? { ...entry, v: item.t.trim() } : entry;
  });
}
