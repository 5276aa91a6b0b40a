import { observer } from "mobx-react-lite";
import { type ReactNode, useLayoutEffect, useRef } from "react";
import { classNames } from "../../../ui/classNames";
import { Grid } from "../../../ui/grid/view/Grid";
import { useNearView } from "../../../ui/useNearView";
import type { BlockTable } from "./BlockTable";

interface RangeProps {
  table: BlockTable;
  /** The place of the first grid, and the one after the last. */
  from: number;
  to: number;
}

/** So many grids share one placeholder until the view comes near them. */
const PER_GROUP = 50;
const HEADER_ROWS = 2;

/** The grids of a table, one below the other. Only those near the view are made and drawn. */
export function BlockGrids({ table, from, to }: RangeProps): ReactNode {
  const step = to - from > PER_GROUP ? PER_GROUP : 1;
  return Array.from({ length: Math.ceil((to - from) / step) }, (_, at) => from + at * step).map((start) => (
    <Slot key={start} table={table} from={start} to={Math.min(start + step, to)} />
  ));
}

const Slot = observer(({ table, from, to }: RangeProps) => {
  const slot = useRef<HTMLDivElement>(null);
  const { surface, rows, drawsAll } = table;
  const isEdited = surface.madeAt(from)?.editing.edit !== undefined;
  const { isDrawn, size } = useNearView(() => slot.current, {
    isNearAtFirst: from === 0,
    isWanted: drawsAll || isEdited,
  });
  if (!isDrawn) {
    const usualHeight = (rows.all.length + HEADER_ROWS) * (surface.grids[0]?.rowHeight ?? 0);
    return <div ref={slot} style={{ height: size?.height ?? (to - from) * usualHeight }} />;
  }
  return (
    <div ref={slot}>
      {to - from > 1 ? (
        <BlockGrids table={table} from={from} to={to} />
      ) : (
        <GridAt table={table} place={from} />
      )}
    </div>
  );
});

const GridAt = observer(({ table, place }: { table: BlockTable; place: number }) => {
  const grid = table.surface.madeAt(place);
  const { layout } = table;
  useLayoutEffect(() => {
    if (!grid && layout[place]) table.surface.gridAt(place);
  }, [table, place, grid, layout]);
  const label = table.title ?? (table.get("label") as string | undefined);
  return (
    <div className={classNames("measurementtable-grid", place === 0 && "first")}>
      {grid && <Grid grid={grid} label={label} />}
    </div>
  );
});
