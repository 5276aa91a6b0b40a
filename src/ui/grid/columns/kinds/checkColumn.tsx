import type { Entity } from "../../../../base/records/Entity";
import { readFlag } from "../../../../base/values/readFlag";
import { CheckMark } from "../../../CheckMark";
import type { ColumnSettings } from "../ColumnSettings";

interface CheckColumnSettings<R extends Entity> extends ColumnSettings<R> {
  /** The tip of a cell that is checked. */
  checkedTooltip?: string;
}

/** Boxes that are checked in their cells. A change takes the same road as a typed one. */
export function checkColumn<R extends Entity>({
  checkedTooltip,
  ...settings
}: CheckColumnSettings<R>): ColumnSettings<R> {
  return {
    align: "center",
    width: 60,
    toggles: true,
    filter: "boolean",
    render: (value, _record, { grid, column }) => (
      <CheckMark
        part="toggle"
        label={column.label}
        checked={Boolean(value)}
        disabled={grid.isReadOnly || column.settings.readOnly}
      />
    ),
    cellTip: (value) => (value ? checkedTooltip : undefined),
    parse: readFlag,
    ...settings,
  };
}
