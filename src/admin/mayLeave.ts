import type { Entity } from "../base/records/Entity";
import type { RecordGrid } from "../ui/grid/RecordGrid";
import { UI } from "../ui/UI";

/** Whether rows that save themselves hold something that the server lacks: half typed, or unsent. */
export function hasUnsent<R extends Entity>(...grids: RecordGrid<R>[]): boolean {
  return grids.some(
    ({ editing, settings, rows }) =>
      editing.openText !== undefined || settings.source.unsent.length > 0 || rows.draft?.isChanged,
  );
}

/**
 * Asks before a window of rows that save themselves closes while something in it is unsent, or typed and refused. That is
 * given up then.
 */
export async function mayLeave<R extends Entity>(...grids: RecordGrid<R>[]): Promise<boolean> {
  const isUnsent = ({ editing, settings, rows }: RecordGrid<R>) =>
    !editing.complete() || settings.source.unsent.length > 0 || rows.draft?.isChanged;
  if (!grids.filter(isUnsent).length) return true;
  const discards = grids.map(({ settings }) => settings.source.noteUnsent());
  if (!(await UI.confirmDiscard())) return false;
  for (const { editing } of grids) editing.cancel();
  for (const discard of discards) discard();
  for (const { rows } of grids) rows.draft?.reject();
  return true;
}
