/**
 * Builds and copies the dictionaries of the slices without changing one in place; of records with
 * the same key, the last wins.
 */
export type Dictionary<T> = Readonly<Record<string, T>>;

export function keyedBy<T>(records: readonly T[], keyOf: (record: T) => string | undefined): Dictionary<T> {
  return Object.fromEntries(records.map((record) => [keyOf(record), record]));
}

export function byId<T extends { id: string }>(records: readonly T[]): Dictionary<T> {
  return keyedBy(records, ({ id }) => id);
}

/**
 * A key that isn't there gives a copy with the same entries.
 */
export function without<T>(dictionary: Dictionary<T>, key = ""): Dictionary<T> {
  const { [key]: _gone, ...others } = dictionary;
  return others;
}
