import { chosenText } from "../../../base/templates/chosenText";
import { isBlank } from "../../../base/values/isEmpty";
import type { Component } from "../../../ui/Component";
import type { TagRow } from "../../../ui/fields/Tag";
import type { TagField } from "../../../ui/fields/TagField";
import { readItem } from "../lists/storedItems";
import type { OpenForm } from "../OpenForm";

/** Gives a field its value: the document's, else the template's own. */
export function prepareField(form: OpenForm, field: Component): void {
  const { dataKey } = field;
  if (!dataKey || field.get("isCustomValue")) return;

  const sourceKey = form.repeaters.toSource(dataKey);
  const own = form.document.getValue(sourceKey);
  const isCleared = own === null && form.document.isCleared(sourceKey);
  if (isCleared) field.set({ value: null });
  const stored = own ?? (sourceKey === dataKey ? null : chosenText(form.document, sourceKey));
  const value = isCleared ? null : (stored ?? field.initialSettings.value);
  if (value === null || value === undefined) hideEmpty(form, field);
  else
    field.set({
      value: readItem(form, field, sourceKey, value, stored === null ? field.get("proposedName") : null),
    });
}

/** While a document is only looked at, some components are there only when they hold something. */
export function hideEmpty(form: OpenForm, component: Component): void {
  if (form.isReadOnly && component.get("hideEmpty")) component.lock({ hidden: true });
}

/** Gives a field with several values its rows. */
export function prepareTags(form: OpenForm, field: TagField): void {
  if (!field.dataKey) return;
  const sourceKey = form.repeaters.toSource(field.dataKey);
  const rows = readTags(form, sourceKey);
  if (rows.length === 0) {
    const { value, proposedName } = field.initialSettings;
    if (form.document.isCleared(sourceKey)) field.set({ value: null });
    else if (proposedName) field.set({ value: [{ _: value, "_-display": proposedName }] });
    hideEmpty(form, field);
    return;
  }

  field.set({ value: rows });
}

/** The choices of a field of several, as the document holds them. One that repeats a single value has that. */
export function readTags({ document }: OpenForm, dataKey: string): TagRow[] {
  const single = document.getValue(dataKey);
  if (!isBlank(single))
    return [{ _: single, "_-display": document.getValue(`${dataKey}-display`) ?? undefined }];
  const rows: TagRow[] = [];
  for (const { k, v } of document.getRecords(dataKey)) {
    const [row, property] = k.slice(dataKey.length + 1).split(".");
    if (!k.startsWith(`${dataKey}.`) || !property) continue;
    rows[Number(row)] = { ...(rows[Number(row)] ?? { _: null }), [property]: v };
  }
  return rows.filter((row) => !isBlank(row?._));
}
