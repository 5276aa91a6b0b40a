/*
 * Makes the settings of a narrow column whose cells draw an opener, marked as open while the grid
 * says that the record's body is.
 */
import type { Entity } from "../../../../base/records/Entity";
import { classNames } from "../../../classNames";
import type { ColumnSettings } from "../ColumnSettings";
import { rowHeader } from "./rowHeader";

/** Opens and closes what stands under the cells of a row. */
export function expanderColumn<R extends Entity>(settings: ColumnSettings<R> = {}): ColumnSettings<R> {
  // Later spreads win: these settings override those of `rowHeader`, and the caller's override
  // both.
  return {
    ...rowHeader,
    id: "expander",
    width: 36,
    render: (_value, record, { grid }) => (
      <span data-part="body" className={classNames("grid-opener", grid.isBodyOpen(record) && "open")} />
    ),
    ...settings,
  };
}
