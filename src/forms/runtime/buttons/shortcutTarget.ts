import type { Component } from "../../../ui/Component";
import { isRepeatable } from "../controls";
import { keyInRow } from "../keyInRow";
import type { OpenForm } from "../OpenForm";

/** Where a shortcut leads; a row of a table has no component of its own. */
export interface ShortcutTarget {
  component: Component;
  tableRow?: number;
}

/** Finds what a destination means for a button in a row. One that ends with a dot means a whole row. */
export function shortcutTarget(form: OpenForm, button: Component, destination: string) {
  const dataKey = keyInRow(button.keyPath, destination);
  if (!dataKey.endsWith(".")) return asTarget(form.fields.getField(dataKey));
  const row = form.fields.getRow(dataKey);
  if (!row) return;
  const { container, position } = row;
  return isRepeatable(container) ? asTarget(container.children[position]) : asTarget(container, position);
}

function asTarget(component: Component | undefined, tableRow?: number): ShortcutTarget | undefined {
  return component && { component, tableRow };
}
