/*
 * Gathers added and updated records in a set until the collection's "change" event, then saves
 * each once. Removals don't wait for that event but are erased straight away.
 */
import { reportFailure } from "../events/reportFailure";
import type { Collection } from "./Collection";
import type { Entity } from "./Entity";
import { needsWriting } from "./needsWriting";

/** Writes what user and program add, change and remove in a collection, each record once for a batch of changes. */
export function writeAtOnce<R extends Entity>(collection: Collection<R>): void {
  const { events, storage } = collection;
  const changed = new Set<R>();

  events.on("add", (records, _index, reason) => {
    if (needsWriting(reason) && collection.writesNow) for (const record of records) changed.add(record);
  });
  events.on("update", (record, _names, reason) => {
    if (needsWriting(reason) && collection.writesNow) changed.add(record);
  });
  events.on("remove", (records, reason, places) => {
    // Done for every reason, so that a record that is gone isn't saved by the next "change".
    for (const record of records) changed.delete(record);
    if (!needsWriting(reason) || !collection.writesNow) return;
    for (const [index, record] of records.entries())
      collection.erase(record).catch((error) => {
        // Goes back to its old place. `needsWriting` turns "reject" down, so this insertion isn't
        // queued as a new record.
        collection.insert(places[index], [record], "reject");
        reportFailure(error);
      });
  });
  events.on("change", () => {
    const open = [...changed].filter((record) => record.isValid || storage?.keepsInvalid);
    // Invalid records are dropped here too, and a later update queues them again.
    changed.clear();
    for (const record of open) collection.save(record).catch(reportFailure);
  });
}
