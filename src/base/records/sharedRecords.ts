import type { Entity } from "./Entity";
import type { RecordClass } from "./record";
import { loaded } from "./records";

/** Records live as long as somebody uses them. */
const byClass = new WeakMap<object, Map<string, WeakRef<Entity>>>();
const unused = new FinalizationRegistry<{ Class: object; id: string }>(({ Class, id }) => {
  const records = byClass.get(Class);
  if (!records?.get(id)?.deref()) records?.delete(id);
});

/** The record that loaded data are about: `known`, or the shared one of that id, or a new one. */
export function recordFor<R extends Entity>(
  Class: RecordClass<R>,
  data: Readonly<Record<string, unknown>>,
  { known, whole = false, except }: { known?: R; whole?: boolean; except?: ReadonlySet<string> } = {},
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
  record.load(data, { whole: whole || isRemainder, except });
  return record;
}

/** The one record of a class that collections and links share under this id. */
function sharedRecord<R extends Entity>(Class: RecordClass<R>, id: unknown): R | undefined {
  if (!Class.settings.shared || id === undefined || id === null) return undefined;
  return byClass.get(Class)?.get(String(id))?.deref() as R | undefined;
}

/** From now on whoever loads this id gets this record. */
export function share(record: Entity): void {
  const Class = record.constructor as unknown as RecordClass;
  const id = Class.settings.shared ? record.getId() : undefined;
  if (id === undefined || sharedRecord(Class, id)) return;
  const records = byClass.get(Class) ?? new Map<string, WeakRef<Entity>>();
  byClass.set(Class, records);
  records.set(id, new WeakRef(record));
  unused.register(record, { Class, id }, record);
}

/** Whoever loads this id from now on gets a new record. */
export function forgetShared(record: Entity): void {
  const Class = record.constructor as unknown as RecordClass;
  const id = record.getId();
  if (id !== undefined && sharedRecord(Class, id) === record) byClass.get(Class)?.delete(id);
}
