import { presentKey } from "../../../base/templates/convertedKeys";
import { type DataKeys, dataKeysIn } from "../../../base/templates/itemsOfRows";
import { compareNaturally } from "../../../base/text/compareNaturally";
import { transferKey } from "../../../base/text/strings";
import type { Component } from "../../../ui/Component";
import type { ListItem } from "../../../ui/fields/lists/items";
import { UI } from "../../../ui/UI";
import type { OpenForm } from "../OpenForm";

export function dataKeysOf(combo: Component): DataKeys {
  return dataKeysIn((name) => combo.get(name));
}

/** The keys of a list that is made of the document's own data, where the fields that they name store their values. */
export function documentKeysIn(form: OpenForm, setting: (name: string) => unknown): DataKeys {
  const { schemaMap } = form.calculationEngine;
  const { text, value, filter } = dataKeysIn(setting);
  const present = (key: string | undefined) => key && ((schemaMap && presentKey(schemaMap, key)) ?? key);
  return { text: present(text), value: present(value), filter: present(filter) };
}

/** Items from what the document itself holds, one for each row of the key, in the order of the rows. */
export function itemsOfDocument({ document }: OpenForm, { text = "", value, filter }: DataKeys): ListItem[] {
  const entries = document.getRecords(text).sort((one, other) => compareNaturally(one.k, other.k));
  return entries.map(({ k, v }) => ({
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
