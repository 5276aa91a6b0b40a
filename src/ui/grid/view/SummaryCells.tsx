import { autorun } from "mobx";
import { type ReactNode, useEffect, useState } from "react";
import type { Entity } from "../../../base/records/Entity";
import { classNames } from "../../classNames";
import type { GridModel } from "../GridModel";

interface SummaryProps<R extends Entity> {
  grid: GridModel<R>;
  /** Those of a group; all that are shown unless given. */
  records?: readonly R[];
  className: string;
}

/** Summaries may follow a moment later: they must not stand between a key press and its character. */
const DELAY = 50;

/** A row of summaries, under a group or under the whole grid. */
export function SummaryCells<R extends Entity>({ grid, records, className }: SummaryProps<R>) {
  const [contents, setContents] = useState<ReactNode>();
  useEffect(
    () => autorun(() => setContents(drawSummaries(grid, records)), { scheduler: soon(DELAY) }),
    [grid, records],
  );
  return (
    <div role="row" className={className}>
      {contents}
    </div>
  );
}

/** Runs at once the first time, then a moment after each change. */
function soon(milliseconds: number): (run: () => void) => void {
  let isFirst = true;
  return (run) => {
    if (isFirst) run();
    else setTimeout(run, milliseconds);
    isFirst = false;
  };
}

function drawSummaries<R extends Entity>(grid: GridModel<R>, records: readonly R[] | undefined): ReactNode {
  const { columns } = grid;
  return columns.shown.map((column) => {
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
