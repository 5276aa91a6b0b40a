type Values = Readonly<Record<string, unknown>>;

/** Stands before the name of a custom field where a row holds its value beside its own fields. */
const PREFIX = "cf-";

/** The member of a row that holds a custom field's value. */
export function customValueIndex(name: string): string {
  return PREFIX + name;
}

/** Custom values as members of a row. */
export function spreadCustomValues(values: Values = {}): Record<string, unknown> {
  return Object.fromEntries(Object.entries(values).map(([name, value]) => [customValueIndex(name), value]));
}

/** The custom values among a row's members, by the names of their fields. */
export function gatherCustomValues(row: Values): Record<string, unknown> {
  const own = Object.entries(row).filter(([name, value]) => name.startsWith(PREFIX) && value !== undefined);
  return Object.fromEntries(own.map(([name, value]) => [name.slice(PREFIX.length), value]));
}
