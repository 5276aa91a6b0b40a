/*
 * Pairs the fields of a repeated panel with the texts of a paste and hands each field its own. The
 * start component decides how: from a row, or a field directly inside one, the text is split into
 * lines and cells and missing rows are appended first. The pairs then go through one routine,
 * which settles the spelling of numbers and dates before the first field is filled.
 */
import { dateSpelling } from "../../../base/dates/dateSpelling";
import { ownSpelling } from "../../../base/numbers/TableMarks";
import { controlType } from "../../../base/templates/controlTypes";
import { placesOf } from "../../../base/templates/placesOf";
import { readTabSeparated } from "../../../base/text/readTabSeparated";
import { inOneLine } from "../../../base/text/strings";
import type { Component } from "../../../ui/Component";
import { Container } from "../../../ui/components/Container";
import { BaseField } from "../../../ui/fields/BaseField";
import { DateField } from "../../../ui/fields/DateField";
import { tellOfMisfits } from "../../../ui/grid/clipboard/tellOfMisfits";
import type { Repeatable } from "./Repeatable";

/**
 * Puts rows from a spreadsheet into the rows of a panel, from the given component on; rows are added as needed.
 * Within a deeper part of a row the whole text goes into the component.
 */
export function pasteRows(panel: Repeatable, start: Component, text: string): void {
  const row = start.owner === panel ? start : start.owner;
  if (row?.owner !== panel) {
    put(panel, [{ field: start, text }]);
    return;
  }
  const first = panel.children.indexOf(row);
  // A row given as the start isn't among its own children: indexOf gives -1, and the paste begins
  // at column 0.
  const column = Math.max(0, row.children.indexOf(start));
  const lines = readTabSeparated(text);
  // The condition does the work. With 2 rows, a start in row 1 and 3 lines, it appends until there
  // are 4.
  while (panel.children.length < first + lines.length && panel.addChild(panel.children.length)) {}

  const cells = lines.flatMap((texts, line) => {
    const target = panel.children[first + line];
    // A row that is itself a field takes the first text of its line.
    const fields = target instanceof Container ? target.children.slice(column) : [target];
    return fields.slice(0, texts.length).map((field, at) => ({ field, text: texts[at] }));
  });
  put(panel, cells);
}

/** What the user can't change, a paste doesn't change either. What doesn't fit is told, and its field empty. */
function put({ ended }: Repeatable, cells: readonly { field: Component; text: string }[]): void {
  const isNumeric = ({ type }: Component) => controlType(type).dataType === "number";
  const isDate = (field: Component) => field instanceof DateField;
  const textsOf = (isMeant: (field: Component) => boolean) =>
    cells.filter(({ field }) => isMeant(field)).map(({ text }) => text);
  // One spelling is worked out from the numeric texts together and one from the dates, since a
  // single text can be ambiguous.
  const [spellNumber, spellDate] = [ownSpelling(textsOf(isNumeric)), dateSpelling(textsOf(isDate))];
  const spell = (field: Component, text: string) => {
    if (isNumeric(field)) return spellNumber(text, placesIn(field));
    if (isDate(field)) return spellDate(text);
    return field.get("multiline") ? text : inOneLine(text);
  };
  const misfits = cells.filter(({ field, text }) => {
    if (!(field instanceof BaseField) || field.isReadOnly || field.isDisabled) return false;
    if (field.paste(spell(field, text))) return false;
    field.setValue(null);
    return true;
  });
  tellOfMisfits(
    misfits.map(({ text }) => text),
    ended,
  );
}

function placesIn(field: Component): number {
  const [allowDecimals, decimalPrecision] = ["allowDecimals", "decimalPrecision"].map((name) =>
    field.get(name),
  );
  return placesOf({ xtype: field.type, allowDecimals, decimalPrecision });
}
