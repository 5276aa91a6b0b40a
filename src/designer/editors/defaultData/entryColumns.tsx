/*
 * Sets up the columns in which default values are edited: the key of a field, its value, and
 * whether that is kept as text. A key with dots is drawn by drawRows as the numbers of its rows,
 * any other key by the name that the template has for it.
 */
import { Fragment, type ReactNode } from "react";
import type { Template } from "../../../data/templates/Template";
import type { ColumnSettings } from "../../../ui/grid/columns/ColumnSettings";
import { checkColumn } from "../../../ui/grid/columns/kinds/checkColumn";
import { textColumn } from "../../../ui/grid/columns/kinds/textColumn";
import type { EntryRow } from "./entries";

export function entryColumns(template: Template): ColumnSettings<EntryRow>[] {
  return [
    textColumn({
      dataIndex: "k",
      text: "Field",
      width: 150,
      editor: { allowBlank: false, ariaLabel: "Field" },
      render: (_, { k }) => (k.includes(".") ? drawRows(k) : template.translateKeyToName(k)),
      cellTip: (_, { k }) => k,
    }),
    textColumn({
      dataIndex: "v",
      text: "Value",
      flex: 1,
      minWidth: 120,
      cellWrap: true,
      emptyCellText: "Input default value",
      editor: { ariaLabel: "Value" },
    }),
    checkColumn({ dataIndex: "forceString", text: "Save as Text", width: 110 }),
  ];
}

/** The rows that a key lies in: its group tells the field. */
function drawRows(key: string): ReactNode {
  // Names and row numbers take turns in a key, so the odd places are the rows: t.1.s.0.c gives 1
  // and 0, drawn as "1 - 0".
  const rows = key.split(".").filter((_, place) => place % 2 === 1);
  return rows.map((row, level) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: a level is known by nothing but its depth
    <Fragment key={level}>
      {level > 0 && " - "}
      {/^\d+$/.test(row) ? Number(row) : <span className="formula-wrong">Bad Index</span>}
    </Fragment>
  ));
}
