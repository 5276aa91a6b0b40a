import type { Entity } from "../base/records/Entity";
import type { RecordGrid } from "../ui/grid/RecordGrid";
import { ViewController } from "../ui/screens";
import { UI } from "../ui/UI";

/** Base of windows whose rows save themselves. */
export abstract class RecordsController<R extends Entity, Taken = undefined> extends ViewController<Taken> {
  abstract readonly grid: RecordGrid<R>;

  /** All in which something can be unsaved. */
  protected get grids(): readonly RecordGrid<R>[] {
    return [this.grid];
  }

  /** Whether the server lacks something: it is half typed, or unsent. */
  override hasUnsaved(): boolean {
    return this.grids.some((grid) => grid.editing.openText !== undefined || isUnsent(grid));
  }

  /** Asks while something is unsent, or typed and refused. That is given up then. */
  override async mayClose(): Promise<boolean> {
    const { grids } = this;
    if (!grids.filter((grid) => !grid.editing.complete() || isUnsent(grid)).length) return true;
    const discards = grids.map(({ settings }) => settings.source.noteUnsent());
    if (!(await UI.confirmDiscard())) return false;
    for (const { editing } of grids) editing.cancel();
    for (const discard of discards) discard();
    for (const { rows } of grids) rows.draft?.reject();
    return true;
  }
}

function isUnsent<R extends Entity>({ settings, rows }: RecordGrid<R>): boolean {
  return settings.source.unsent.length > 0 || Boolean(rows.draft?.isChanged);
}
