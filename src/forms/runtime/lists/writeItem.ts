/*
 * Keeps the text, filter value and custom fields of a chosen item under keys made of the field's
 * data key and a suffix, such as "colour-display". The suffixes of the new item are joined with
 * those that a former item may have left, and each is then written. A suffix without a new value
 * gets null, so a value that matches no item empties them all.
 */
import type { Row } from "../../../base/templates/itemsOfRows";
import { itemDetails } from "../../../base/templates/listOffers";
import type { ComboBox } from "../../../ui/fields/ComboBox";
import { allOf, valueIn } from "../../../ui/fields/lists/items";
import type { OpenForm } from "../OpenForm";
import { dataKeysOf } from "./dataListItems";

/** Stores what belongs to the chosen item beside its value. What a former item has left goes. */
export function writeItem(form: OpenForm, combo: ComboBox, dataKey: string, value: unknown): void {
  const details = detailsOf(combo, value);
  const ends = new Set(["-display", "-filter", ...details.keys()]);
  const stored = Object.keys((form.document.getValue(`${dataKey}-`) ?? {}) as Row);
  // If the former item left "size" and the new one has none, "-size" joins the set here and
  // becomes null below.
  for (const name of combo.get("saveCustomFields") ? stored : [])
    if (!ends.has(`-${name}`) && isCustomField(form, combo, name)) ends.add(`-${name}`);
  for (const end of ends) form.values.setValue(dataKey + end, details.get(end) ?? null, combo);
}

function detailsOf(combo: ComboBox, value: unknown): ReadonlyMap<string, unknown> {
  const item = combo.findRecordByValue(value);
  if (!item) return new Map();
  // Where value and text come from the same field, the text would only repeat the value, so it is
  // kept only if the list names a data key for it.
  const storesValue = combo.valueField !== undefined && combo.valueField !== combo.displayField;
  const [ot, f, cf] = ["ot", "f", "cf"].map((name) => valueIn(item, name));
  return itemDetails(
    { t: combo.itemText(item), ot, f: combo.get("saveFilterValue") ? f : null, cf },
    {
      text: storesValue || dataKeysOf(combo).text !== undefined,
      customFields: Boolean(combo.get("saveCustomFields")),
    },
  );
}

/** Another component's key can begin like that of a list's own field: "colour-note" beside "colour". */
function isCustomField(form: OpenForm, combo: ComboBox, name: string): boolean {
  const isInItem = (cf: unknown) => name in ((cf ?? {}) as Row);
  return (
    form.lists.customFieldsOf(combo).includes(name) ||
    allOf(combo.allItems).some((item) => isInItem(valueIn(item, "cf")))
  );
}
