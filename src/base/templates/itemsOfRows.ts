export type Row = Readonly<Record<string, unknown>>;

/** Where a list that is made of data takes its items' text, value and filter value from. */
export interface DataKeys {
  text?: string;
  value?: string;
  filter?: string;
}

/** The keys as a component's settings name them. */
export function dataKeysIn(setting: (name: string) => unknown): DataKeys {
  const [text, value, filter] = ["dataListT", "dataListV", "dataListF"].map((name) => {
    const key = setting(name);
    return typeof key === "string" && key ? key : undefined;
  });
  return { text, value, filter };
}

/** Items from the rows of a data view. They bring the values of the list's own fields with them. */
export function itemsOfRows(rows: readonly Row[], keys: DataKeys, customFields: readonly string[]) {
  const { text = "", value, filter } = keys;
  const names = customFields.filter((name) => ![text, value, filter].includes(name));
  return rows
    .filter((row) => (row[value ?? text] ?? null) !== null)
    .map((row) => ({
      t: row[text],
      ...(value && { v: row[value] }),
      ...(filter && { f: row[filter] }),
      cf: Object.fromEntries(names.map((name) => [name, Array.isArray(row[name]) ? null : row[name]])),
    }));
}
