import type { Entity } from "../../../../base/records/Entity";
import { classNames } from "../../view/classNames";
import type { ColumnSettings } from "../ColumnSettings";

/** Opens and closes what stands under the cells of a row. */
export function expanderColumn<R extends Entity>(settings: ColumnSettings<R> = {}): ColumnSettings<R> {
  return {
    id: "expander",
    width: 36,
    align: "center",
    numbersRows: true,
    resizable: false,
    ignoreExport: true,
    render: (_value, record, { grid }) => (
      <span data-part="body" className={classNames("grid-opener", grid.isBodyOpen(record) && "open")} />
    ),
    ...settings,
  };
}
