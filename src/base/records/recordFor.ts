import type { Entity } from "./Entity";
import type { RecordClass } from "./record";
import { loaded } from "./records";
import { share, sharedRecord } from "./sharedRecords";

/** The record that loaded data are about: `known`, or the shared one of that id, or a new one. */
export function recordFor<R extends Entity>(
  Class: RecordClass<R>,
  data: Readonly<Record<string, unknown>>,
  { known, whole = false }: { known?: R; whole?: boolean } = {},
): R {
  const record = known ?? sharedRecord(Class, data[Class.settings.id]);
  if (!record) {
    const created = loaded(Class, data);
    share(created);
    return created;
  }
  // One that no collection holds can be a remainder of earlier times: it starts anew.
  const isRemainder = !record.holders.length;
  if (isRemainder) record.reject();
  record.load(data, { whole: whole || isRemainder });
  return record;
}
