import type { Entity } from "../../../../base/records/Entity";
import { CheckMark } from "../../../CheckMark";
import type { ColumnSettings } from "../ColumnSettings";

interface TriCheckColumnSettings<R extends Entity> extends ColumnSettings<R> {
  /** The tip of a cell that is checked, and of one that is neither. */
  checkedTooltip?: string;
  indeterminatetip?: string;
}

/** Boxes with a third state: 1 stands for checked, 0 for neither, anything else for unchecked. */
export function triCheckColumn<R extends Entity>({
  checkedTooltip,
  indeterminatetip,
  ...settings
}: TriCheckColumnSettings<R>): ColumnSettings<R> {
  return {
    align: "center",
    width: 60,
    toggles: true,
    filter: false,
    sortable: false,
    render: (value, _record, { grid, column }) => (
      <CheckMark
        part="toggle"
        label={column.label}
        checked={value === 0 ? undefined : value === 1}
        disabled={grid.isReadOnly || column.settings.readOnly}
      />
    ),
    cellTip: (value) => ({ 1: checkedTooltip, 0: indeterminatetip })[Number(value ?? -1)] ?? settings.tooltip,
    // The grid turns a value over as if it knew only two.
    changes: (_value, record) => {
      const name = settings.dataIndex ?? "";
      return { [name]: record.get(name) === 1 ? -1 : 1 };
    },
    ...settings,
  };
}
