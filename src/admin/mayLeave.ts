import type { Entity } from "../base/records/Entity";
import type { RecordGrid } from "../ui/grid/RecordGrid";
import { UI } from "../ui/UI";

/**
 * Asks before a window of rows that save themselves closes while something in it is unsent, or typed and refused. That is
 * given up then.
 */
export async function mayLeave<R extends Entity>(...grids: RecordGrid<R>[]): Promise<boolean> {
  const isUnsent = ({ editing, settings, rows }: RecordGrid<R>) =>
    !editing.complete() || settings.source.unsent.length > 0 || rows.draft?.isChanged;
  if (!grids.filter(isUnsent).length) return true;
  if (!(await UI.confirmDiscard())) return false;
  for (const { editing, settings, rows } of grids) {
    editing.cancel();
    settings.source.discardUnsent();
    rows.draft?.reject();
  }
  return true;
}
