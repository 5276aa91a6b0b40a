/*
 * Makes the settings of a column whose cells hold one member of a list's item and show another.
 * Showing and sorting go from value to text, pasting from text to value, and the editor gets the
 * same list.
 */
import type { Entity } from "../../../../base/records/Entity";
import { findItem, type ItemStore, type ListItem, valueIn } from "../../../fields/lists/items";
import "../../../fields/ComboBox";
import type { ColumnSettings } from "../ColumnSettings";
import { editorOf, type KindSettings } from "./textColumn";

interface ListColumnSettings<R extends Entity> extends KindSettings<R, "combo"> {
  items?: readonly ListItem[];
  store?: ItemStore;
  /** The member of an item that is shown, and the one that a cell holds. */
  displayField?: string;
  valueField?: string;
}

/** Values of a list, each shown by its item's text. */
export function listColumn<R extends Entity>(settings: ListColumnSettings<R>): ColumnSettings<R> {
  const { items = [], store, displayField = "t", valueField = displayField, editor, ...rest } = settings;
  // The store is asked at each call, so its present records count; `items` serve only without one.
  const itemOf = (name: string, value: unknown) => findItem(store?.records ?? items, name, value);
  const textOf = (value: unknown) => {
    const item = itemOf(valueField, value);
    // A value without an item shows as itself, null as an empty text.
    return String((item && valueIn(item, displayField)) ?? value ?? "");
  };
  const list = { items, store, displayField, valueField, forceSelection: true, openOnFocus: true };
  return {
    filter: "list",
    toText: textOf,
    sortValue: (record) => textOf(record.get(settings.dataIndex ?? "")),
    // With `valueField` "id" and an item { id: 3, t: "Open" }, "Open" becomes 3; a text that no
    // item has stays as it is.
    parse: (text) => {
      const item = itemOf(displayField, text);
      return item ? valueIn(item, valueField) : text;
    },
    ...rest,
    editor: editorOf("combo", editor && { ...list, ...editor }),
  };
}
