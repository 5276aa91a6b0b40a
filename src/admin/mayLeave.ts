import type { Entity } from "../base/records/Entity";
import type { RecordGrid } from "../ui/grid/RecordGrid";
import { UI } from "../ui/UI";

/** Asks before a window of rows that save themselves closes while something in it is unsent, which is given up then. */
export async function mayLeave<R extends Entity>(...grids: RecordGrid<R>[]): Promise<boolean> {
  const isDrafting = ({ rows }: RecordGrid<R>) => rows.draft?.isChanged;
  if (!grids.some((grid) => grid.settings.source.unsent.length || isDrafting(grid))) return true;
  if (!(await UI.confirmDiscard())) return false;
  for (const { settings, rows } of grids) {
    settings.source.discardUnsent();
    rows.draft?.reject();
  }
  return true;
}
