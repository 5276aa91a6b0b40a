import type { Component } from "../../../ui/Component";
import { UI } from "../../../ui/UI";
import type { DataKeys } from "./dataListItems";

/** Whether the keys name fields of a data view. If not, the designer is told of the component. */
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
