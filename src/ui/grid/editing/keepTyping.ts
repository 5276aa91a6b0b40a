import { runInAction } from "mobx";
import type { Entity } from "../../../base/records/Entity";
import type { GridModel } from "../GridModel";
import type { GridSurface } from "../GridSurface";

/**
 * Spreads columns over the grids of a surface anew, as on a tablet that is turned. Who is typing goes on in the same cell,
 * wherever that stands then.
 * @param gridOf makes the grid of a column, where grids are made when they are needed
 */
export function keepTyping<R extends Entity>(
  surface: GridSurface<R>,
  layOut: () => void,
  gridOf: (column: string) => GridModel<R> | undefined = () => undefined,
): void {
  const edit = surface.grids.map(({ editing }) => editing.edit).find(Boolean);
  const typedText = edit?.field.typedText;
  runInAction(layOut);
  if (!edit) return;
  const isThere = surface.grids.includes(edit.grid);
  if (isThere && edit.grid.editing.edit === edit) return;
  if (!isThere) edit.grid.editing.reset();

  const { id } = edit.column;
  const grids = surface.grids.filter(({ columns }) => columns.shown.some((column) => column.id === id));
  const grid = grids.includes(edit.grid) ? edit.grid : (grids[0] ?? gridOf(id));
  const column = grid?.columns.find(id);
  // The focus would select what was typed, and the next key replace it.
  const stage = typedText === undefined ? edit.stage : "opened";
  if (!grid || !column || !grid.editing.start(edit.record, column, stage)) return;
  if (typedText !== undefined) grid.editing.edit?.field.enterText(typedText);
}
