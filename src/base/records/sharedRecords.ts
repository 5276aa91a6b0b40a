import type { Entity } from "./Entity";
import type { RecordClass } from "./record";

const byClass = new WeakMap<object, Map<string, Entity>>();

/** The one record of a class that collections share under this id. */
export function sharedRecord<R extends Entity>(Class: RecordClass<R>, id: unknown): R | undefined {
  if (!Class.settings.shared || id === undefined || id === null) return undefined;
  return byClass.get(Class)?.get(String(id)) as R | undefined;
}

/** From now on collections that load this id get this record. */
export function share(record: Entity): void {
  const Class = record.constructor as unknown as RecordClass;
  const id = record.getId();
  if (!Class.settings.shared || id === undefined) return;
  const records = byClass.get(Class) ?? new Map<string, Entity>();
  byClass.set(Class, records);
  if (!records.has(id)) records.set(id, record);
}

/** Drops a record that no collection holds any more. */
export function forgetShared(record: Entity): void {
  const records = byClass.get(record.constructor);
  const id = record.getId();
  if (!record.holders.length && id !== undefined && records?.get(id) === record) records.delete(id);
}
