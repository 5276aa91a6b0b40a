/*
 * Wraps a column's settings in a copy that draws a sign after the cell's own content.
 */
import type { Entity } from "../../../base/records/Entity";
import type { RecordMark } from "../RecordMark";
import { Sign } from "../view/Sign";
import type { ColumnSettings } from "./ColumnSettings";

/** Puts a bookmark behind the text of the record that was viewed last. */
export function withBookmark<R extends Entity>(
  column: ColumnSettings<R>,
  lastViewed: RecordMark,
): ColumnSettings<R> {
  return {
    ...column,
    // A column with a `render` has to supply its whole content, so without an earlier one the
    // record's plain text is drawn here.
    render: (value, record, cell) => (
      <>
        {column.render ? column.render(value, record, cell) : cell.column.textOf(record)}
        {lastViewed.has(record) && (
          <span className="grid-bookmark" data-tip="Last viewed">
            <Sign code="bookmark" />
          </span>
        )}
      </>
    ),
  };
}
