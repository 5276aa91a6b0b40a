import { type Entity, toBeLoaded } from "./Entity";
import type { Field } from "./fields";
import type { RecordClass } from "./record";

type Data = Readonly<Record<string, unknown>>;

/** A list of records that belong to this one: read, written, changed and taken back with it. */
export function records<R extends Entity>(Class: (data: Data) => RecordClass<R>): Field<R[]> {
  return {
    initial: () => [],
    optional: false,
    owned: Class,
    read: (raw) => (Array.isArray(raw) ? raw.map((data) => loaded(Class(data), data)) : []),
    write: (rows) => rows.map((row) => row.toStored()),
  };
}

/** A record as storage or server hold it. */
export function loaded<R extends Entity>(Class: RecordClass<R>, data: Data): R {
  const record = new Class(toBeLoaded);
  record.loadFirst(data);
  return record;
}
