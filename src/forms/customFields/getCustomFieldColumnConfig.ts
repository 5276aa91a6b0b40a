/*
 * Turns the description of a custom field into the settings of a grid column. The settings common
 * to all types are made first and then handed to the column builder for the field's type; a string
 * with options becomes a list to choose from, one without becomes plain text. The column reads and
 * writes the prefixed member of the row.
 */
import { formatDate } from "../../base/dates/formatDate";
import { type Entity, undeclaredField } from "../../base/records/Entity";
import type { CustomField } from "../../data/lists/CustomField";
import "../../ui/fields/MultilineComboBox";
import type { ColumnSettings } from "../../ui/grid/columns/ColumnSettings";
import { dateColumn } from "../../ui/grid/columns/kinds/dateColumn";
import { listColumn } from "../../ui/grid/columns/kinds/listColumn";
import { numberColumn } from "../../ui/grid/columns/kinds/numberColumn";
import { textColumn } from "../../ui/grid/columns/kinds/textColumn";
import { customValueIndex } from "./customValues";

/** A column that shows and edits the values of a custom field. */
export function getCustomFieldColumnConfig<R extends Entity>(field: CustomField): ColumnSettings<R> {
  const { name, displayName, type, width, isMultiline } = field;
  const dataIndex = undeclaredField<R>(customValueIndex(name));
  // Counts when the field gives no number as its width: a text such as "300" is passed over, and a
  // string column gets 150.
  const usualWidth = type === "string" ? 150 : 120;
  const common = {
    dataIndex,
    text: displayName,
    width: typeof width === "number" ? width : usualWidth,
    filter: false,
  } as const;
  switch (type) {
    case "string":
      return { ...common, cellWrap: isMultiline, ...textOrChoice(field, common) };
    case "number":
      return numberColumn({ ...common, editor: {} });
    case "date":
      // A picked Date is turned into a text before it reaches the row, so 1 May 2027 is kept as
      // "2027-05-01"; other values, such as null, pass through.
      return dateColumn({ ...common, editor: {}, changes: (value) => ({ [dataIndex]: storedDate(value) }) });
    default:
      return common;
  }
}

function textOrChoice<R extends Entity>(
  { options = {}, isMultiline }: CustomField,
  common: ColumnSettings<R>,
): ColumnSettings<R> {
  // The options { pass: "Pass" } give [{ t: "Pass", v: "pass" }]. Keys that look like whole
  // numbers come first in ascending order, whatever order they were written in.
  const items = Object.entries(options).map(([v, t]) => ({ t, v }));
  const settings = { ...common, cellWrap: isMultiline };
  if (!items.length) return textColumn({ ...settings, editor: {} });
  const editor = { clearable: true, ...(isMultiline && { xtype: "multilinecombo" as const }) };
  return listColumn({ ...settings, items, valueField: "v", editor });
}

/** Documents and lists hold days as texts, so that they are the same day everywhere. */
function storedDate(value: unknown): unknown {
  return value instanceof Date ? formatDate(value, "Y-m-d") : value;
}
