/*
 * Draws a row of summaries with a cell for each shown column. A MobX autorun makes the cells and
 * puts them into React state, so summaries are worked out when the scheduler runs it, not during a
 * render.
 */
import { autorun } from "mobx";
import { type ReactNode, useEffect, useState } from "react";
import type { Entity } from "../../../base/records/Entity";
import { classNames } from "../../classNames";
import type { GridModel } from "../GridModel";
import { soon } from "../soon";

interface SummaryProps<R extends Entity> {
  grid: GridModel<R>;
  /** Those of a group; all that are shown unless given. */
  records?: readonly R[];
  className: string;
}

/** A row of summaries, under a group or under the whole grid. */
export function SummaryCells<R extends Entity>({ grid, records, className }: SummaryProps<R>) {
  // Empty until the first run: the row is there before its cells.
  const [contents, setContents] = useState<ReactNode>();
  // The effect returns the autorun's disposer, which stops it when the row goes or gets other
  // records.
  useEffect(
    () => autorun(() => setContents(drawSummaries(grid, records)), { scheduler: soon() }),
    [grid, records],
  );
  return (
    <div role="row" className={className}>
      {contents}
    </div>
  );
}

function drawSummaries<R extends Entity>(grid: GridModel<R>, records: readonly R[] | undefined): ReactNode {
  const { columns } = grid;
  return columns.shown.map((column) => {
    // A column without a summary still gets its cell, which keeps the later ones in place.
    const summary = column.settings.summaryType && grid.summaryOf(column, records);
    return (
      <div
        key={column.id}
        role="gridcell"
        className={classNames(
          "grid-cell",
          column.align !== "left" && column.align,
          column.locked && "locked",
        )}
        style={columns.edges.get(column)}
      >
        {column.drawSummary(summary)}
      </div>
    );
  });
}
