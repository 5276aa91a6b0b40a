type Row = Readonly<Record<string, unknown>>;

const INNER_VALUE = /^([^.]+)\.(\d+)\.(.+)$/;

/**
 * The table rows that a row of a flat answer stands for: one for each item of its inner lists, with the values
 * around it. "items.0.qty" becomes "items.qty".
 */
export function expandFlatData(row: Row): Row[] {
  const own: Record<string, unknown> = {};
  // Items by their positions: an object lists whole numbers in order.
  const lists = new Map<string, Record<string, Record<string, unknown>>>();
  for (const [key, value] of Object.entries(row)) {
    const [, list, position, name] = INNER_VALUE.exec(key) ?? [];
    if (!list) {
      own[key] = value;
      continue;
    }
    const items = lists.get(list) ?? {};
    lists.set(list, items);
    items[position] = { ...items[position], [name]: value };
  }
  const inner = [...lists].flatMap(([list, items]) =>
    Object.values(items)
      .flatMap(expandFlatData)
      .map((item) => ({ ...own, ...under(list, item) })),
  );
  return inner.length > 0 ? inner : [own];
}

function under(list: string, item: Row): Row {
  return Object.fromEntries(Object.entries(item).map(([name, value]) => [`${list}.${name}`, value]));
}
