import { groupBy } from "../values/groupBy";
import { isEmpty } from "../values/isEmpty";
import { onceFor } from "../values/onceFor";
import { itemValue } from "./listOffers";
import type { StoredItem } from "./StoredItem";
import { withNested } from "./translateItems";

export interface StoredList {
  items: readonly StoredItem[];
  /** Items can have values of their own, beside their texts. */
  valueField?: boolean;
}

/** A list's items at all levels, by what documents store of them. Several can have the same value. */
export const itemsByValue = onceFor(({ items, valueField }: StoredList) =>
  groupBy(withNested(items), ({ t, v }) => String(itemValue({ t, v: valueField && !isEmpty(v) ? v : t }))),
);
