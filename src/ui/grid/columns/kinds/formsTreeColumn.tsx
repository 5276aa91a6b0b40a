import type { ReactNode } from "react";
import type { Entity } from "../../../../base/records/Entity";
import { CheckMark } from "../../../CheckMark";
import type { RowSelection } from "../../selection/RowSelection";
import type { Cell, ColumnSettings } from "../ColumnSettings";

interface FormsTreeColumnSettings<R extends Entity> extends ColumnSettings<R> {
  /** What the boxes in front of the rows select. */
  selection: RowSelection<R>;
  /** A picture in front of the text. */
  thumbnail?(record: R, cell: Cell<R>): ReactNode;
  /** What stands under the text. */
  details?(record: R, cell: Cell<R>): ReactNode;
}

/** Documents as a list or tree: each with a box to select it, a picture, its title, and more under that. */
export function formsTreeColumn<R extends Entity>({
  selection,
  thumbnail,
  details,
  ...settings
}: FormsTreeColumnSettings<R>): ColumnSettings<R> {
  return {
    flex: 1,
    tree: true,
    ...settings,
    render: (value, record, cell) => {
      const picture = thumbnail?.(record, cell);
      return (
        <span className="grid-form">
          <CheckMark part="check" checked={selection.has(record)} label="Select row" />
          {picture && <span className="grid-form-picture">{picture}</span>}
          <span className="grid-form-text">
            <span>{settings.render?.(value, record, cell) ?? cell.column.textOf(record)}</span>
            {details?.(record, cell)}
          </span>
        </span>
      );
    },
  };
}
