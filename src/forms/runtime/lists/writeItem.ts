import type { ComboBox } from "../../../ui/fields/ComboBox";
import { valueIn } from "../../../ui/fields/lists/items";
import type { OpenForm } from "../OpenForm";
import { dataKeysOf, type Row } from "./dataListItems";

/** Stores what belongs to the chosen item beside its value: the text shown, the filter value, the list's own fields. */
export function writeItem(form: OpenForm, combo: ComboBox, dataKey: string, value: unknown): void {
  const item = combo.findRecordByValue(value);
  const write = (suffix: string, part: unknown) =>
    form.values.setValue(`${dataKey}-${suffix}`, part ?? null, combo);

  const storesValue = combo.valueField !== undefined && combo.valueField !== combo.displayField;
  if (storesValue || dataKeysOf(combo).text) {
    write("display", item && (valueIn(item, "ot") ?? combo.itemText(item)));
  }
  if (combo.get("saveFilterValue")) write("filter", item && valueIn(item, "f"));
  if (!combo.get("saveCustomFields")) return;

  const { display, filter, ...stored } = (form.document.getValue(`${dataKey}-`) ?? {}) as Row;
  const chosen = ((item && valueIn(item, "cf")) ?? {}) as Row;
  for (const name of Object.keys({ ...stored, ...chosen })) write(name, chosen[name]);
}
