import type { Reason } from "./Entity";

/** What a collection tells of, with the arguments of each event. */
export interface CollectionEvents<R> {
  /** A load has ended; false for one that failed. */
  load: [success: boolean, records: readonly R[]];
  add: [records: readonly R[], index: number, reason: Reason];
  /** With the place that each record had. */
  remove: [records: readonly R[], reason: Reason, places: readonly number[]];
  update: [record: R, names: readonly string[], reason: Reason];
  /** Emptied without removing: nothing is deleted anywhere. */
  clear: [records: readonly R[]];
  /** Once after any of these, and once after a batch of them. */
  change: [];
}
