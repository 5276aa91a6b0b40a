import type { Row } from "../../../base/templates/itemsOfRows";
import type { ComboBox } from "../../../ui/fields/ComboBox";
import { allOf, type ListItem, valueIn } from "../../../ui/fields/lists/items";
import type { OpenForm } from "../OpenForm";
import { dataKeysOf } from "./dataListItems";

/**
 * Stores what belongs to the chosen item beside its value: the text shown, the filter value, the list's own fields.
 * What a former item has left goes, also where the list has no such values any more.
 */
export function writeItem(form: OpenForm, combo: ComboBox, dataKey: string, value: unknown): void {
  const item = combo.findRecordByValue(value);
  const write = (suffix: string, part: unknown) =>
    form.values.setValue(`${dataKey}-${suffix}`, part ?? null, combo);

  const storesValue = combo.valueField !== undefined && combo.valueField !== combo.displayField;
  const storesText = storesValue || dataKeysOf(combo).text;
  write("display", storesText && item ? (valueIn(item, "ot") ?? combo.itemText(item)) : null);
  write("filter", combo.get("saveFilterValue") && item ? valueIn(item, "f") : null);
  if (!combo.get("saveCustomFields")) return;

  const { display, filter, ...stored } = (form.document.getValue(`${dataKey}-`) ?? {}) as Row;
  const chosen = customValuesOf(item);
  // Another component's key can begin like a sub-key: "colour-note" beside "colour".
  const isOwn = (name: string) =>
    form.lists.customFieldsOf(combo).includes(name) ||
    allOf(combo.allItems).some((each) => name in customValuesOf(each));
  const left = Object.keys(stored).filter((name) => !(name in chosen) && isOwn(name));
  for (const name of [...left, ...Object.keys(chosen)]) write(name, chosen[name]);
}

function customValuesOf(item: ListItem | undefined): Row {
  return ((item && valueIn(item, "cf")) ?? {}) as Row;
}
