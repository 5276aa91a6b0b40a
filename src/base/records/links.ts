import { compareShallow } from "mobx";
import type { Entity } from "./Entity";
import type { Field } from "./fields";
import type { RecordClass } from "./record";
import { recordFor } from "./sharedRecords";

type Data = Readonly<Record<string, unknown>>;
type Target<R extends Entity> = (data: Data) => RecordClass<R>;
type Options<T> = Partial<Pick<Field<T>, "from" | "readOnly" | "write">>;

/**
 * A record that this one refers to. Its class can depend on its data; the one of a shared class is the same object
 * wherever it is referred to. Its changes are its own.
 */
export function link<R extends Entity>(
  Class: Target<R>,
  options: Options<R | undefined> = {},
): Field<R | undefined> {
  return {
    initial: () => undefined,
    optional: true,
    read: (raw) => (raw ? recordFor(Class(raw as Data), raw as Data) : undefined),
    write: (record) => record?.toStored(),
    equal: Object.is,
    ...options,
  };
}

/** Several such records. */
export function links<R extends Entity>(Class: Target<R>, options: Options<R[]> = {}): Field<R[]> {
  return {
    initial: () => [],
    optional: false,
    read: (raw) => (Array.isArray(raw) ? raw.map((data) => recordFor(Class(data), data)) : []),
    write: (records) => records.map((record) => record.toStored()),
    equal: compareShallow,
    ...options,
  };
}
