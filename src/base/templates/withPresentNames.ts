import type { DataEntry } from "../entries/DataEntry";
import { removeKeyIndices } from "../text/strings";
import { firstWanted } from "../values/firstWanted";
import { groupBy } from "../values/groupBy";
import { memoize } from "../values/memoize";
import type { KeyMapRow } from "./KeyMapRow";
import { itemValue } from "./listOffers";
import type { StoredItem } from "./StoredItem";
import { withNested } from "./translateItems";

const NAME = "-display";

/**
 * What a template proposes for new documents, with the names that the items of lists have now. From then on a document keeps
 * its names, whatever becomes of the lists.
 */
export function withPresentNames(
  data: readonly DataEntry[],
  keyMap: readonly KeyMapRow[],
  itemsOf: (listId: string) => readonly StoredItem[] | undefined,
): DataEntry[] {
  const bindings = new Map(keyMap.map(({ key, listReference }) => [key, listReference]));
  const stored = new Map(data.map(({ k, v }) => [k, v]));
  const byValue = memoize(
    (listId) => groupBy(withNested(itemsOf(listId) ?? []), (item) => String(itemValue(item))),
    100,
  );
  return data.map((entry) => {
    const owner = entry.k.endsWith(NAME) ? entry.k.slice(0, -NAME.length) : "";
    const binding = bindings.get(removeKeyIndices(owner));
    if (binding?.type !== "user") return entry;
    const found = byValue(binding.listId).get(String(stored.get(owner))) ?? [];
    const filterValue = stored.get(`${owner}-filter`);
    const item = firstWanted(found, [({ t }) => t === entry.v, ({ f }) => f === filterValue]);
    return item?.t ? { ...entry, v: item.t.trim() } : entry;
  });
}
