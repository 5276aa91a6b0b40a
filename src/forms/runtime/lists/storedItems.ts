import { chosenText } from "../../../base/templates/chosenText";
import { controlType } from "../../../base/templates/controlTypes";
import type { Row } from "../../../base/templates/itemsOfRows";
import { itemDetails } from "../../../base/templates/listOffers";
import type { Component } from "../../../ui/Component";
import { ComboBox } from "../../../ui/fields/ComboBox";
import { allOf, type ListItem, valueIn } from "../../../ui/fields/lists/items";
import type { OpenForm } from "../OpenForm";
import { dataKeysOf } from "./dataListItems";

/**
 * A stored value with what is stored beside it. That tells items of one value apart, and gives the name of one that the list
 * has renamed since, or doesn't have any more.
 */
export function readItem(
  form: OpenForm,
  field: Component,
  dataKey: string,
  value: unknown,
  proposedName: unknown = null,
): unknown {
  const isList = field instanceof ComboBox && controlType(field.type).keyMapDefs; // times are chosen, too
  if (Array.isArray(value) && !(isList && field.multiSelect))
    return chosenText(form.document, dataKey) || value;
  if (!isList) return value;
  if (value === null) return value;
  const text = form.document.getValue(`${dataKey}-display`) ?? proposedName;
  const f = form.document.getValue(`${dataKey}-filter`);
  const cf = field.get("saveCustomFields") ? storedCustomFields(form, field, dataKey) : {};
  if (text === null && f === null && !Object.keys(cf).length) return value;
  return field.storedItem(value, text, { f, cf });
}

/** Stores what belongs to the chosen item beside its value. What a former item has left goes. */
export function writeItem(form: OpenForm, combo: ComboBox, dataKey: string, value: unknown): void {
  const item = combo.itemOf(value);
  const details = item ? detailsOf(combo, item) : new Map<string, unknown>();
  const ends = new Set(["-display", "-filter", ...details.keys()]);
  if (combo.get("saveCustomFields"))
    for (const name of Object.keys(storedCustomFields(form, combo, dataKey))) ends.add(`-${name}`);
  for (const end of ends) form.values.setValue(dataKey + end, details.get(end) ?? null);
}

/** What a list has left beside the value of a field that isn't one any more doesn't belong to a new value. */
export function forgetItem({ calculationEngine, document, values }: OpenForm, dataKey: string): void {
  for (const key of [`${dataKey}-display`, `${dataKey}-filter`])
    if (document.getValue(key) !== null && calculationEngine.getDataFieldType(key) === null)
      values.setValue(key, null);
}

function detailsOf(combo: ComboBox, item: ListItem): ReadonlyMap<string, unknown> {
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

function storedCustomFields(form: OpenForm, combo: ComboBox, dataKey: string): Row {
  const stored = Object.entries((form.document.getValue(`${dataKey}-`) ?? {}) as Row);
  const isOther = (name: string) => name === "display" || name === "filter";
  return Object.fromEntries(stored.filter(([name]) => !isOther(name) && isCustomField(form, combo, name)));
}

/** Another component's key can begin like that of a list's own field: "colour-note" beside "colour". */
function isCustomField(form: OpenForm, combo: ComboBox, name: string): boolean {
  const isInItem = (cf: unknown) => name in ((cf ?? {}) as Row);
  return (
    form.lists.customFieldsOf(combo).includes(name) ||
    allOf(combo.allItems).some((item) => isInItem(valueIn(item, "cf")))
  );
}
