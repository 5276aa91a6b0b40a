/*
 * Turns a pointer event into the row, column and part of the grid under it, by reading the data
 * attributes of the nearest elements around the target.
 */
import type { Entity } from "../../base/records/Entity";
import type { Hit } from "./GridEvents";
import type { GridModel } from "./GridModel";

/** What a pointer event met; nothing beside the rows. */
export function hitOf<R extends Entity>(grid: GridModel<R>, event: MouseEvent): Hit<R> | undefined {
  const target = event.target as Element;
  // Without a key, `indexOf` gives -1, and no row stands there.
  const row = grid.rows.all[grid.rows.indexOf(dataOf(target, "key") ?? "")];
  if (!row) return undefined;
  const id = dataOf(target, "column");
  return {
    row,
    record: row.kind === "record" ? row.record : undefined,
    column: grid.columns.shown.find((column) => column.id === id),
    part: dataOf(target, "part"),
    target,
    event,
  };
}

function dataOf(target: Element, name: string): string | undefined {
  // `closest` starts at the target itself, then goes up.
  return target.closest<HTMLElement>(`[data-${name}]`)?.dataset[name];
}
