import { type DataKeys, dataKeysIn } from "../../../base/templates/itemsOfRows";
import { transferKey } from "../../../base/text/strings";
import type { Form } from "../../../data/documents/Form";
import type { Component } from "../../../ui/Component";
import type { ListItem } from "../../../ui/fields/lists/items";
import { UI } from "../../../ui/UI";

export function dataKeysOf(combo: Component): DataKeys {
  return dataKeysIn((name) => combo.get(name));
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
