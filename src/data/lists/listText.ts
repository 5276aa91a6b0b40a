import { plainNumber } from "../../base/numbers/numberFormat";
import type { StoredItem } from "../../base/templates/StoredItem";
import { autoId } from "../../base/values/ids";

/** A column of the list editor. */
interface Column {
  /** The header. */
  text: string;
  /** The member of the items that it shows. */
  dataIndex: string;
}

type Item = Partial<StoredItem>;

const MUST_BE_QUOTED = /["\t\r\n]/;

/** The items as text for a spreadsheet: below the headers a row for each path from the top to a last item. */
export function copyListToClipboard(items: readonly Item[], columns: readonly Column[]): string {
  const headers = columns.map(({ text }) => text);
  const dataIndexes = columns.map(({ dataIndex }) => dataIndex);
  const rows = items.flatMap((item) => getTreeListItemPath(item, dataIndexes));
  return [headers, ...rows].map((row) => row.map(writeCell).join("\t")).join("\n");
}

/** New items for rows that are cut into the cells of one item each. Rows that begin alike share their first items. */
export function buildListTreeStructure(
  rows: readonly (readonly string[][])[],
  dataIndexes: readonly string[],
): StoredItem[] {
  const result: StoredItem[] = [];
  const byText = new Map<StoredItem[], Map<string, StoredItem>>();
  const add = (level: StoredItem[], cells: readonly string[]) => {
    const item = getImportedListItem(cells, dataIndexes);
    level.push(item);
    const known = byText.get(level) ?? new Map<string, StoredItem>();
    byText.set(level, known);
    if (item.t && !known.has(item.t)) known.set(item.t, item);
    return item;
  };
  for (const chunks of rows) {
    if (chunks.length < 2) {
      add(result, chunks[0] ?? []);
      continue;
    }
    let level = result;
    for (const cells of chunks) {
      const item = byText.get(level)?.get(cells[0]) ?? add(level, cells);
      item.items ??= [];
      level = item.items;
    }
  }
  return result;
}

function getImportedListItem(cells: readonly string[], dataIndexes: readonly string[]): StoredItem {
  const filled = dataIndexes.flatMap((name, index) => (cells[index] ? [[name, cells[index]]] : []));
  return { id: autoId(), ...Object.fromEntries(filled) };
}

/** The list cut into pieces of that size; the last one may be shorter. */
export function arrayToChunks<T>(list: readonly T[], size: number): T[][] {
  const count = Math.ceil(list.length / size);
  return Array.from({ length: count }, (_, index) => list.slice(index * size, (index + 1) * size));
}

/** The rows of all last items below this one; each begins with the cells of the items above. */
function getTreeListItemPath(
  item: Item,
  dataIndexes: readonly string[],
  path: readonly unknown[] = [],
): unknown[][] {
  const cells = [...path, ...getLeafListItemMap(item, dataIndexes)];
  if (!item.items?.length) return [cells];
  return item.items.flatMap((child) => getTreeListItemPath(child, dataIndexes, cells));
}

function getLeafListItemMap(item: Item, dataIndexes: readonly string[]): unknown[] {
  // An item without a value of its own inherits one: 0 is a value.
  return dataIndexes.map((name) => (item[name] === 0 ? 0 : item[name] || ""));
}

function writeCell(value: unknown): string {
  if (typeof value === "number") return plainNumber(value);
  const text = value instanceof Date ? value.toISOString() : String(value ?? "");
  return MUST_BE_QUOTED.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}
