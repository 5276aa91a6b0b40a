import { readTabSeparated } from "../../../base/text/readTabSeparated";
import type { Component } from "../../../ui/Component";
import { Container } from "../../../ui/components/Container";
import { BaseField } from "../../../ui/fields/BaseField";
import { tellOfMisfits } from "../../../ui/grid/clipboard/tellOfMisfits";
import type { Repeatable } from "./Repeatable";

/**
 * Puts rows from a spreadsheet into the rows of a panel, from the given component on; rows are added as needed.
 * Within a deeper part of a row the whole text goes into the component.
 */
export function pasteRows(panel: Repeatable, start: Component, text: string): void {
  const row = start.owner === panel ? start : start.owner;
  if (row?.owner !== panel) {
    tellOfMisfits(put(start, text));
    return;
  }
  const first = panel.children.indexOf(row);
  const column = Math.max(0, row.children.indexOf(start));
  const lines = readTabSeparated(text);
  while (panel.children.length < first + lines.length && panel.addChild(panel.children.length)) {}

  const misfits = lines.flatMap((cells, line) => {
    const target = panel.children[first + line];
    const fields = target instanceof Container ? target.children.slice(column) : [target];
    return fields.slice(0, cells.length).flatMap((field, at) => put(field, cells[at]));
  });
  tellOfMisfits(misfits);
}

/** What the user can't change, a paste doesn't change either. Returns the text if it doesn't fit. */
function put(field: Component, text: string): string[] {
  if (!(field instanceof BaseField) || field.isReadOnly || field.isDisabled) return [];
  return field.paste(text) ? [] : [text];
}
