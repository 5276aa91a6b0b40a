import type { DataEntry } from "../entries/DataEntry";
import { removeKeyIndices } from "../text/strings";
import { firstWanted } from "../values/firstWanted";
import { groupBy } from "../values/groupBy";
import { memoize } from "../values/memoize";
import { detailEnds, joinDetails, withDetails } from "./fieldValues";
import type { StoredList } from "./itemsByValue";
import type { CustomField, KeyMapRow } from "./KeyMapRow";
import { itemDetails, itemValue } from "./listOffers";
import { translateItems, withNested } from "./translateItems";

interface PresentList extends StoredList {
  customFields?: readonly CustomField[];
}

const MOST_LISTS = 100;

/**
 * What a template proposes for new documents, as if its items of lists were chosen now. From then on a document keeps them,
 * whatever becomes of the lists.
 */
export function withPresentItems(
  data: readonly DataEntry[],
  keyMap: readonly KeyMapRow[],
  listOf: (listId: string) => PresentList | undefined,
): DataEntry[] {
  if (!data.length) return [];
  const endOf = detailEnds(keyMap);
  const bindings = new Map(
    keyMap.flatMap(({ key, listReference }) =>
      listReference?.type === "user" && endOf(`${key}-display`) ? [[key, listReference]] : [],
    ),
  );
  const itemsOf = memoize((listId: string) => itemsIn(listOf(listId)), MOST_LISTS);
  const present = joinDetails(data, endOf).map((value) => {
    const binding = bindings.get(removeKeyIndices(value.k));
    const { byValue, byText, storesTexts = false } = (binding && itemsOf(binding.listId)) ?? {};
    const name = String(value.v);
    const item = firstWanted(byValue?.get(name) ?? byText?.get(name) ?? [], [
      ({ t }) => t === value.details.get("-display"),
      ({ f }) => f === value.details.get("-filter"),
    ]);
    if (!item) return value;
    // A list with translations has names beside its texts, too.
    const stored = {
      text: storesTexts || value.details.has("-display"),
      customFields: Boolean(binding?.saveCustomFields),
    };
    return { ...value, v: itemValue(item), details: itemDetails(item, stored) };
  });
  return withDetails(present);
}

/** A set can be from before its list had short values: it calls the items by their texts. */
function itemsIn({ items, valueField = false, customFields = [] }: PresentList = { items: [] }) {
  const settings = { valueField, customFields, language: null, unique: false };
  const { items: offered, storesTexts } = translateItems(items, settings);
  const all = withNested(offered);
  const [byValue, byText] = [itemValue, ({ t }: (typeof all)[0]) => t].map((nameOf) =>
    groupBy(all, (item) => String(nameOf(item)).trim()),
  );
  return { byValue, byText, storesTexts };
}
