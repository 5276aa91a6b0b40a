import { runInAction, when } from "mobx";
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
  const input = edit?.field.inputElement;
  const [start = null, end = null] = [input?.selectionStart, input?.selectionEnd];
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
  if (!grid || !column || !grid.editing.start(edit.record, column, edit.stage)) return;
  const field = grid.editing.edit?.field;
  if (!field) return;
  if (typedText !== undefined) field.enterText(typedText);
  // The focus selects the whole text, which the next key would replace.
  const putCursorBack = () => field.inputElement?.setSelectionRange(start, end);
  when(
    () => field.hasFocus,
    () => queueMicrotask(putCursorBack),
    { signal: field.ended },
  );
}
