/*
 * Builds a narrow column of boxes that mirror a row selection, with one in the header for all rows
 * unless that is turned off. The column keeps no state of its own: cells and header read the
 * selection that was passed in, and a click on the header calls it. The caller's settings are
 * spread last, so they win over what row headers share.
 */
import { observer } from "mobx-react-lite";
import type { Entity } from "../../../../base/records/Entity";
import { CheckMark } from "../../../CheckMark";
import type { RowSelection } from "../../selection/RowSelection";
import type { ColumnSettings } from "../ColumnSettings";
import { rowHeader } from "./rowHeader";

interface TickColumnSettings<R extends Entity> extends ColumnSettings<R> {
  /** A box in the header ticks all rows that are shown. */
  hasHeaderBox?: boolean;
}

/** A box in front of each row that shows and changes whether it is selected. */
export function tickColumn<R extends Entity>(
  selection: RowSelection<R>,
  { hasHeaderBox = true, ...settings }: TickColumnSettings<R> = {},
): ColumnSettings<R> {
  return {
    ...rowHeader,
    id: "tick",
    text: hasHeaderBox ? <TickAll selection={selection} /> : "",
    tooltip: hasHeaderBox ? "Select all" : undefined,
    width: 42,
    // A row that may not be selected yields `false`, which React draws as nothing: its cell stays
    // empty.
    render: (_value, record) =>
      selection.maySelect(record) && (
        <CheckMark part="check" checked={selection.has(record)} label="Select row" />
      ),
    ...settings,
  };
}

/**
 * As an observer, it draws again by itself when observable state that it reads has changed.
 */
const TickAll = observer(function TickAll<R extends Entity>({ selection }: { selection: RowSelection<R> }) {
  return (
    <button
      type="button"
      className="grid-tick-all"
      aria-label="Select all"
      onClick={() => selection.turnAll()}
    >
      <CheckMark checked={selection.all} label="All rows" />
    </button>
  );
});
