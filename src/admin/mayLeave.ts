import type { Collection } from "../base/records/Collection";
import type { Entity } from "../base/records/Entity";
import { UI } from "../ui/UI";

/** Asks before a window of rows that save themselves closes while changes in it are unsent. They are given up then. */
export async function mayLeave<R extends Entity>(...collections: Collection<R>[]): Promise<boolean> {
  const changed = collections.filter((rows) => rows.unsent.length);
  if (!changed.length) return true;
  const agreed = await UI.confirm("Discard changes", "Do you want to discard the unsaved changes?");
  if (agreed) for (const rows of changed) rows.discardUnsent();
  return agreed;
}
