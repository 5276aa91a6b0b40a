/*
 * Turns a drop into one call on the tree or on the flat source, whichever the rows have.
 */
import type { Entity } from "../../../base/records/Entity";
import type { Rows } from "../rows/Rows";
import type { RowDrop } from "./RowDrop";

/** Gives dropped rows their new place in the source, if they belong to it. */
export function moveRows<R extends Entity>(rows: Rows<R>, { load, target, position }: RowDrop<R>): void {
  if (load.grid.rows !== (rows as unknown)) return;
  const records = load.records as readonly R[];
  const { tree, source } = rows;
  if (tree) {
    // Beside a target, the rows get its parent; appended, they go under the target itself. Without
    // either, they belong to the top level.
    const parent = position === "append" ? target : target && tree.ancestorsOf(target)[0];
    const siblings = parent ? tree.childrenOf(parent) : source.records;
    // After the last sibling there is no next one, and `before` stays undefined.
    const next =
      target && position !== "append" && siblings[siblings.indexOf(target) + (position === "after" ? 1 : 0)];
    tree.place?.(records, { under: parent, before: next || undefined });
    if (parent) rows.open(parent);
    return;
  }
  const index = target ? source.records.indexOf(target) : source.records.length;
  // For a target at index 2, "before" gives 2 and "after" gives 3, counted while the dragged
  // records are still in the list.
  source.move?.(records, position === "after" ? index + 1 : index);
}
