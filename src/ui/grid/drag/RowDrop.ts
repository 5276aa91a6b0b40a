import type { Entity } from "../../../base/records/Entity";
import type { GridModel } from "../GridModel";
import type { Rows } from "../rows/Rows";

/** Rows on their way to another place: what is carried from a grid. */
export class RowLoad {
  constructor(
    readonly grid: GridModel<never>,
    /** In the order in which they stand. What lies below a dragged row of a tree comes with it. */
    readonly records: readonly Entity[],
  ) {}
}

/** Rows that are dropped on a grid. */
export interface RowDrop<R extends Entity = Entity> {
  readonly load: RowLoad;
  /** None for the free space below the rows. */
  readonly target: R | undefined;
  /** "append" stands for below the target, or for the end of everything. */
  readonly position: "before" | "after" | "append";
}

/** Whether rows can land there: not on or in themselves, nor where they stand already. */
export function mayDrop<R extends Entity>(rows: Rows<R>, { load, target, position }: RowDrop<R>): boolean {
  const dragged = new Set<Entity>(load.records);
  if (!target) return true;
  if (dragged.has(target) || rows.tree?.ancestorsOf(target).some((above) => dragged.has(above))) return false;
  if (position === "append") return true;
  const index = rows.indexOf(target.key);
  const neighbor = rows.all[position === "before" ? index - 1 : index + 1];
  const row = rows.all[index];
  const isBeside = neighbor?.kind === "record" && row.kind === "record" && neighbor.depth === row.depth;
  return !isBeside || !dragged.has(neighbor.record);
}

/** Gives dropped rows their new place in the source, if they belong to it. */
export function moveRows<R extends Entity>(rows: Rows<R>, { load, target, position }: RowDrop<R>): void {
  if (load.grid.rows !== (rows as unknown)) return;
  const records = load.records as readonly R[];
  const { tree, source } = rows;
  if (tree) {
    const parent = position === "append" ? target : target && tree.ancestorsOf(target)[0];
    const siblings = parent ? tree.childrenOf(parent) : source.records;
    const next =
      target && position !== "append" && siblings[siblings.indexOf(target) + (position === "after" ? 1 : 0)];
    tree.place?.(records, { under: parent, before: next || undefined });
    if (parent) rows.open(parent);
    return;
  }
  const index = target ? source.records.indexOf(target) : source.records.length;
  source.move?.(records, position === "after" ? index + 1 : index);
}
