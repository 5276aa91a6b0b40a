import type { Entity } from "../../../base/records/Entity";
import type { Column } from "./Column";

/** A header's place: its column, counted from 0, and the lines that it takes. */
export interface HeaderCell<R extends Entity> {
  column: Column<R>;
  at: number;
  span: number;
  line: number;
  lines: number;
}

/** The headers of the drawn columns. Neighbours in one group share its header; freezing can part a group. */
export function headerCells<R extends Entity>(
  columns: readonly Column<R>[],
  leaves: readonly Column<R>[],
): HeaderCell<R>[] {
  const paths = new Map(
    columns.flatMap((column) => pathsBelow(column, [])).map((path) => [path.at(-1), path]),
  );
  const depth = Math.max(1, ...leaves.map((leaf) => paths.get(leaf)?.length ?? 1));
  const cells: HeaderCell<R>[] = [];
  const open: (HeaderCell<R> | undefined)[] = [];
  leaves.forEach((leaf, at) => {
    const path = paths.get(leaf) ?? [leaf];
    path.forEach((column, line) => {
      const before = open[line];
      if (before?.column === column && leaves[at - 1].locked === leaf.locked) {
        before.span += 1;
        return;
      }
      const cell = { column, at, span: 1, line, lines: column === leaf ? depth - line : 1 };
      open.length = line;
      open.push(cell);
      cells.push(cell);
    });
  });
  return cells;
}

function pathsBelow<R extends Entity>(column: Column<R>, above: Column<R>[]): Column<R>[][] {
  const path = [...above, column];
  return column.columns?.flatMap((below) => pathsBelow(below, path)) ?? [path];
}
