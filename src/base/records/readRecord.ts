import type { Entity } from "./Entity";
import type { RecordClass } from "./record";
import type { ReadRequest, Storage } from "./Storage";
import { recordFor } from "./sharedRecords";

/** Reads one record without a collection: that of an id, or the only one of its storage. */
export async function readRecord<R extends Entity>(
  Class: RecordClass<R>,
  storage: Storage<R>,
  request: ReadRequest = {},
): Promise<R> {
  const { data } = await storage.read(request);
  if (!data.length) throw new Error(`There is no ${Class.name} ${request.id ?? ""}`.trimEnd());
  return recordFor(Class, data[0], { whole: true });
}
