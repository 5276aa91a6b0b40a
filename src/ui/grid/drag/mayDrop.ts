/*
 * Judges a drop by the rows as they are shown, and changes nothing.
 */
import type { Entity } from "../../../base/records/Entity";
import type { Rows } from "../rows/Rows";
import type { RowDrop } from "./RowDrop";

/** Whether rows can land there: not on or in themselves, nor where they stand already. */
export function mayDrop<R extends Entity>(rows: Rows<R>, { load, target, position }: RowDrop<R>): boolean {
  const dragged = new Set<Entity>(load.records);
  if (!target) return true;
  if (dragged.has(target) || rows.tree?.ancestorsOf(target).some((above) => dragged.has(above))) return false;
  if (position === "append") return true;
  const index = rows.indexOf(target.key);
  // The row on the other side of the gap: with A, B, C on one level, dropping B before C finds B
  // here, and B would stay where it is.
  const neighbour = rows.all[position === "before" ? index - 1 : index + 1];
  const row = rows.all[index];
  // A neighbour at another depth doesn't count, since landing beside the target then means another
  // level.
  const isBeside = neighbour?.kind === "record" && row.kind === "record" && neighbour.depth === row.depth;
  return !isBeside || !dragged.has(neighbour.record);
}
