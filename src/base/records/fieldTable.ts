import { LONGEST_TEXT } from "../text/longest";
import type { Derived, Field } from "./fields";

export type FieldTable = Record<string, Field<never> | Derived<unknown>>;
type Values = Readonly<Record<string, unknown>>;

const storedByTable = new WeakMap<FieldTable, readonly [string, Field<never>][]>();

/** The fields that hold a value, in the order of their declaration. */
export function storedFields(fields: FieldTable): readonly [string, Field<never>][] {
  const known = storedByTable.get(fields);
  if (known) return known;
  const stored = Object.entries(fields).filter(
    (entry): entry is [string, Field<never>] => "initial" in entry[1],
  );
  storedByTable.set(fields, stored);
  return stored;
}

/** What every record of a class starts with. */
interface Start {
  /** All fields in their order, with the initial values that are always the same. Copying it is quick. */
  fixed: Values;
  /** The fields whose initial value is made for each record. */
  others: readonly [string, Field<never>][];
}

const startByTable = new WeakMap<FieldTable, Start>();

export function startOf(fields: FieldTable): Start {
  const known = startByTable.get(fields);
  if (known) return known;
  const stored = storedFields(fields);
  const start = {
    fixed: Object.fromEntries(
      stored.map(([name, field]) => [name, field.isFixed ? field.initial() : undefined]),
    ),
    others: stored.filter(([, field]) => !field.isFixed),
  };
  startByTable.set(fields, start);
  return start;
}

/** What storage or server give for a field; undefined when they don't mention it. */
export function rawValue(name: string, field: Field<never>, data: Values): unknown {
  if (!field.from) return data[name];
  return field.from
    .split(".")
    .reduce<unknown>((value, member) => (value as Values | null | undefined)?.[member], data);
}

/** Whether two values of a field are the same to it. */
export function isEqual(
  field: Field<never> | undefined,
  a: unknown,
  b: unknown,
  otherwise = Object.is,
): boolean {
  return field?.equal ? field.equal(a as never, b as never) : otherwise(a, b);
}

export function readField(field: Field<never>, raw: unknown, data: Values): unknown {
  if (raw === undefined || (raw === null && !field.optional)) return field.initial();
  return field.read ? field.read(raw, data) : raw;
}

/** What is wrong with each value, by field name. */
export function errorsOf(fields: FieldTable, values: Values): Record<string, string> {
  const errors: Record<string, string> = {};
  for (const [name, { checks = [], longest = LONGEST_TEXT }] of storedFields(fields)) {
    const value = values[name];
    if (typeof value === "string" && value.length > longest) errors[name] = `At most ${longest} characters`;
    for (const check of checks) {
      const error = check(values[name] as never, values);
      if (error) errors[name] ??= error;
    }
  }
  return errors;
}
