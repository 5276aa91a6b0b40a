import { transferKey } from "../../../base/text/strings";
import type { Form } from "../../../data/documents/Form";
import type { Component } from "../../../ui/Component";
import type { ListItem } from "../../../ui/fields/lists/items";
import { UI } from "../../../ui/UI";

export type Row = Readonly<Record<string, unknown>>;

/** Where a list that is made of data takes its items' text, value and filter value from. */
export interface DataKeys {
  text?: string;
  value?: string;
  filter?: string;
}

export function dataKeysOf(combo: Component): DataKeys {
  const read = (name: string) => (combo.get(name) as string | undefined) || undefined;
  return { text: read("dataListT"), value: read("dataListV"), filter: read("dataListF") };
}

/** Items from the rows of a data view. They bring the values of the list's own fields with them. */
export function itemsOfRows(
  rows: readonly Row[],
  keys: DataKeys,
  customFields: readonly string[],
): ListItem[] {
  const { text = "", value, filter } = keys;
  const names = customFields.filter((name) => ![text, value, filter].includes(name));
  return rows
    .filter((row) => (row[value ?? text] ?? null) !== null)
    .map((row) => ({
      t: row[text],
      ...(value && { v: row[value] }),
      ...(filter && { f: row[filter] }),
      cf: Object.fromEntries(names.map((name) => [name, Array.isArray(row[name]) ? null : row[name]])),
    }));
}

/** Items from what the document itself holds, one for each row of the key. */
export function itemsOfDocument(document: Form, { text = "", value, filter }: DataKeys): ListItem[] {
  return document.getRecords(text).map(({ k, v }) => ({
    t: v,
    v: value && document.getValue(transferKey(k, value)),
    f: filter && document.getValue(transferKey(k, filter)),
  }));
}

/** Whether the keys name fields of a data view. If not, the designer is notified of the component. */
export function checkDataKeys({ text, value }: DataKeys, component: Component): boolean {
  const wrong = !isField(text)
    ? "Data List Text Key"
    : value && !isField(value)
      ? "Data List Value Key"
      : undefined;
  if (wrong && component.key) {
    const keyName = component.get("keyName") as string | undefined;
    void UI.templateConfigurationError(`Please specify a valid "${wrong}".`, { key: component.key, keyName });
  }
  return !wrong;
}

function isField(key: string | undefined): boolean {
  return Boolean(key) && !key?.includes(".");
}
