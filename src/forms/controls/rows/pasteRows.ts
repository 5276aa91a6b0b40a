import { parsePastedNumber } from "../../../base/numbers/numberFormat";
import { readTabSeparated } from "../../../base/text/readTabSeparated";
import type { Component } from "../../../ui/Component";
import { Container } from "../../../ui/components/Container";
import { BaseField } from "../../../ui/fields/BaseField";
import { ComboBox } from "../../../ui/fields/ComboBox";
import { NumberField } from "../../../ui/fields/NumberField";
import type { Repeatable } from "./Repeatable";

/**
 * Puts rows from a spreadsheet into the rows of a panel, from the given component on; rows are added as needed.
 * Within a deeper part of a row the whole text goes into the component.
 */
export function pasteRows(panel: Repeatable, start: Component, text: string): void {
  const row = start.owner === panel ? start : start.owner;
  if (row?.owner !== panel) {
    put(start, text);
    return;
  }
  const first = panel.children.indexOf(row);
  const column = Math.max(0, row.children.indexOf(start));
  const lines = readTabSeparated(text);
  while (panel.children.length < first + lines.length && panel.addChild(panel.children.length)) {}

  lines.forEach((cells, line) => {
    const target = panel.children[first + line];
    const fields = target instanceof Container ? target.children.slice(column) : [target];
    for (const [at, field] of fields.slice(0, cells.length).entries()) put(field, cells[at]);
  });
}

/** What the user can't change, a paste doesn't change either. */
function put(field: Component, text: string): void {
  if (!(field instanceof BaseField) || field.isReadOnly || field.isDisabled) return;
  if (!(field instanceof ComboBox) || !field.valueField || field.valueField === field.displayField) {
    field.setValue(field instanceof NumberField ? parsePastedNumber(text) : text);
    return;
  }
  const item = field.findRecordByDisplay(text) ?? field.findSimilar(text);
  if (item) field.setValue(field.itemValue(item));
}
