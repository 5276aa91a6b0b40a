import { NOT_DETECTED } from "../../../base/templates/controlTypes";
import { isBlank } from "../../../base/values/isEmpty";
import type { Column } from "../../../ui/grid/columns/Column";
import type { GridModel } from "../../../ui/grid/GridModel";
import type { Area } from "../../../ui/grid/selection/Selection";
import type { BlockRow } from "./BlockRow";
import { isValueColumn } from "./nextNumberCell";

const texts = ["cas", "parameter", "method", "unit", "sign"];
/** What names a row is never copied to another one. */
const names = ["cas", "parameter"];

/** Copies the value of a column to the columns beside it, or that of a row to those above or below it. */
export function fillCells(grid: GridModel<BlockRow>, from: Area<BlockRow>, to: Area<BlockRow>): void {
  const isAcross = to.columns.length > from.columns.length;
  if (isAcross ? from.columns.length !== 1 : from.records.length !== 1) return;
  const [column] = from.columns;
  const [row] = from.records;
  const filled = to.columns.filter(
    ({ settings }) => settings.dataIndex && !names.includes(settings.dataIndex),
  );
  grid.rows.batch(() => {
    for (const record of to.records) {
      const values = filled.map((target): [Column<BlockRow>, unknown] => [
        target,
        isAcross ? column.value(record) : target.value(row),
      ]);
      grid.editing.changeRow(
        record,
        new Map(values.filter(([target, value]) => fits(value, target))),
        "fill",
      );
    }
  });
}

/** Nothing fits everywhere. "ND" is a result, never a limit. */
function fits(value: unknown, column: Column<BlockRow>): boolean {
  if (isBlank(value)) return true;
  if (texts.includes(column.settings.dataIndex ?? "")) return typeof value === "string";
  return typeof value === "number" && (value !== NOT_DETECTED || isValueColumn(column));
}
