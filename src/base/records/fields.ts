/** How one field of a record holds, reads and writes its value. */
export interface Field<T> {
  readonly initial: () => T;
  /** The initial value is the same one for all records. */
  readonly isFixed?: boolean;
  /** True when a missing value has a meaning of its own: `null` from outside is then kept. */
  readonly optional: boolean;
  /** Where storage or server hold the value, when not under the field's own name: "access.permission". */
  readonly from?: string;
  /** Turns what storage or server hold into the value. Values set by the program are taken as they are. */
  readonly read?: (raw: unknown, data: Readonly<Record<string, unknown>>) => T;
  /** Turns the value into what storage and server get. */
  readonly write?: (value: T, record: object) => unknown;
  /** Read, but never written. */
  readonly readOnly?: boolean;
  readonly equal?: (a: T, b: T) => boolean;
  readonly checks?: readonly Check<T>[];
  /** In characters, for a text that may be longer than a name. */
  readonly longest?: number;
  /** The class of each record in the list that this field owns. */
  readonly owned?: (data: Readonly<Record<string, unknown>>) => unknown;
}

/** Returns what is wrong with a value, or nothing. */
export type Check<T> = (value: T, data: Readonly<Record<string, unknown>>) => string | undefined;

/** A value worked out from the record's other fields whenever it is read. */
export interface Derived<T> {
  readonly derive: (record: never) => T;
}

type Options<T> = Partial<Omit<Field<T>, "initial" | "isFixed" | "optional" | "owned">>;
type Initial<T> = T | (() => T);

/** A field of any type. Without an initial value it is absent until set. */
export function value<T>(initial: Initial<T>, options?: Options<T>): Field<T>;
export function value<T>(initial?: undefined, options?: Options<T | undefined>): Field<T | undefined>;
export function value<T>(initial?: Initial<T>, options: Options<T> = {}): Field<T> {
  const start = initial instanceof Function ? initial : () => initial as T;
  return {
    initial: start,
    isFixed: start !== initial,
    optional: initial === undefined || initial === null,
    ...options,
  };
}

interface FieldMaker<T> {
  (initial: Initial<T>, options?: Options<T>): Field<T>;
  (initial?: undefined, options?: Options<T | undefined>): Field<T | undefined>;
}

export const text: FieldMaker<string> = value;
export const number: FieldMaker<number> = value;
export const int: FieldMaker<number> = value;
export const flag: FieldMaker<boolean> = value;

/** A list, empty until set. */
export function list<T = unknown>(options: Options<T[]> = {}): Field<T[]> {
  return { initial: () => [], optional: false, read: (raw) => (Array.isArray(raw) ? raw : []), ...options };
}

/** A record of named values, empty until set. */
export function map<T = unknown>(options: Options<Record<string, T>> = {}): Field<Record<string, T>> {
  return { initial: () => ({}), optional: false, ...options };
}

/** A moment, exchanged as an ISO 8601 text. */
export function date(options: Options<Date | null> = {}): Field<Date | null> {
  return {
    initial: () => null,
    optional: true,
    read: readDate,
    write: (value) => value?.toISOString() ?? null,
    equal: (a, b) => a?.getTime() === b?.getTime(),
    ...options,
  };
}

export function derived<R, T>(derive: (record: R) => T): Derived<T> {
  return { derive };
}

function readDate(raw: unknown): Date | null {
  if (raw instanceof Date) return raw;
  if (typeof raw !== "string" && typeof raw !== "number") return null;
  const date = new Date(raw);
  return Number.isNaN(date.getTime()) ? null : date;
}
