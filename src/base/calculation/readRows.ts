import type { DataEntry } from "../entries/DataEntry";
import type { DocumentData } from "../entries/DocumentData";
import { rowUnder } from "../entries/dataKeys";
import { separators } from "../numbers/numberFormat";
import { measuredNumbers } from "../templates/controlTypes";
import { childrenOf, type PageComponent } from "../templates/PageComponent";
import { removeKeyIndices, transferKey } from "../text/strings";
import { valueOfType } from "../values/valueOfType";
import { isInMoreRows, keyInRow, outerRow } from "./rowsOfKeys";
import type { Sources } from "./Sources";

/** A document, and what its template repeats of it elsewhere. */
interface RowSource {
  readonly document: Pick<DocumentData, "getRecords" | "countData" | "countAddedRows">;
  readonly repeaters: Pick<Sources, "isTarget" | "sourceOf" | "toSource" | "shownInRowsOf">;
}

/** What a row holds: its cells by column key, with what is stored beside them, such as "colour-display". */
export type StoredRow = Record<string, unknown>;

/** A row farther down is a slip of whoever sent it: lists as long as that would fill the memory. */
const LAST_ROW = 1_000_000;

interface StoredTable {
  /** Without those that hold nothing: the list has gaps. */
  rows: StoredRow[];
  /** What all rows show of a field that lies around them. */
  shared: StoredRow;
  /** The rows are another table's. */
  isRepeated: boolean;
  /** The columns that show those of another table. */
  repeatedColumns: string[];
}

/** How many rows a repeatable panel or page set begins with. */
export function countRows(
  source: RowSource,
  dataKey: string,
  { xtype, rows }: { xtype: string; rows?: unknown },
  isReadOnly: boolean,
): number {
  const { document, repeaters } = source;
  const isTarget = repeaters.isTarget(dataKey);
  const sourceKey = repeaters.toSource(dataKey);
  const repeated = isTarget ? document.countData(sourceKey) : countShownRows(source, dataKey);
  const filled = Math.max(document.countData(dataKey), repeated, document.countAddedRows(sourceKey));
  const wanted = Number(rows ?? Number.NaN);
  if (xtype === "dynamicpanel" && isReadOnly && !filled && !wanted) return 0;
  return Math.max(Number.isNaN(wanted) ? 1 : wanted, filled);
}

/** How many rows a part needs for what its fields show of another part's rows. */
function countShownRows({ document, repeaters }: RowSource, dataKey: string): number {
  const rows = repeaters.shownInRowsOf(removeKeyIndices(dataKey)).flatMap((source) => {
    const path = `${keyInRow(dataKey, source.slice(0, source.lastIndexOf(".")))}.`;
    return document.getRecords(source).map(({ k }) => rowUnder(path, k)?.row ?? -1);
  });
  return rows.reduce((most, row) => Math.max(most, row + 1), 0);
}

/** The rows that a table begins with: its own, or those of another one that it repeats. */
export function readTable(
  { document, repeaters }: RowSource,
  dataKey: string,
  { columns, rows: wanted }: Pick<PageComponent, "columns"> & { rows?: unknown },
): StoredTable {
  const tableKey = removeKeyIndices(dataKey);
  const rows: StoredRow[] = [];
  const shared: StoredRow = {};
  const repeatedColumns: string[] = [];

  const outer = outerRow(dataKey);
  for (const { key, xtype } of keyedColumns(Array.isArray(columns) ? columns : [])) {
    const source = repeaters.sourceOf(`${tableKey}.${key}`);
    if (source) repeatedColumns.push(key);
    const columnKey = source ?? `${tableKey}.${key}`;
    const outerRows = outer === undefined ? undefined : [outer];
    const cells = document.getRecords(columnKey, xtype === "listcol", undefined, outerRows);
    if (cells.length === 0) continue;
    if (isInMoreRows(`${tableKey}.${key}`, columnKey))
      putShared(shared, key, cells, keyInRow(dataKey, columnKey));
    else putCells(rows, key, cells, transferKey(dataKey, columnKey));
  }
  const least = Number(wanted ?? 1);
  const added = document.countAddedRows(repeaters.toSource(dataKey));
  rows.length = Math.max(rows.length, added, Number.isNaN(least) ? 1 : least);
  return { rows, shared, isRepeated: repeaters.isTarget(dataKey), repeatedColumns };
}

/** The rows of a measurement table, or one of them, each with its lists; without those that hold nothing. */
export function readMeasurements(
  { document }: Pick<RowSource, "document">,
  dataKey: string,
  row?: number,
): StoredRow[] {
  const rows: unknown[] = [];
  for (const { k, v } of document.getRecords(row === undefined ? dataKey : `${dataKey}.${row}`, true))
    if (k[dataKey.length] === ".") put(rows, k.slice(dataKey.length + 1).split("."), measuredValue(k, v));
  return rows as StoredRow[];
}

/** A limit can come from a text field, or from a designer who writes numbers in another way. */
function measuredValue(dataKey: string, stored: unknown): unknown {
  const isNumber = measuredNumbers.has(dataKey.slice(dataKey.lastIndexOf(".") + 1));
  return isNumber ? valueOfType(stored, "number", { marks: separators }) : stored;
}

function keyedColumns(columns: readonly PageComponent[]): (PageComponent & { key: string })[] {
  return columns.flatMap((column) => [
    ...(column.key ? [{ ...column, key: column.key }] : []),
    ...keyedColumns(childrenOf(column)),
  ]);
}

function putShared(row: StoredRow, key: string, values: readonly DataEntry[], sourceKey: string): void {
  for (const { k, v } of values) if (k.startsWith(sourceKey)) row[key + k.slice(sourceKey.length)] = v;
}

/** Puts in those cells that lie in the same rows as the table itself, and so under the column's key. */
function putCells(rows: StoredRow[], key: string, cells: readonly DataEntry[], columnKey: string): void {
  const path = columnKey.slice(0, columnKey.lastIndexOf(".") + 1);
  const nameLength = columnKey.length - path.length;
  for (const { k, v } of cells) {
    const dot = k.indexOf(".", path.length);
    if (!path || dot < 0 || !k.startsWith(path)) continue;
    const row = Number(k.slice(path.length, dot));
    if (row > LAST_ROW) continue;
    const rest = k.slice(dot + 1 + nameLength);
    rows[row] ??= {};
    if (rest.includes(".")) addTag(rows[row], key, rest.split(".").slice(1), v);
    else rows[row][key + rest] = v;
  }
}

/** A cell with several values holds a list, with an object for each of them. */
function addTag(row: StoredRow, key: string, [position, property]: readonly string[], value: unknown): void {
  const tags = Array.isArray(row[key]) ? row[key] : [];
  tags[Number(position)] = { ...tags[Number(position)], [property]: value };
  row[key] = tags;
}

/** Positions lead into lists, names into rows; what is missing on the way is made. */
function put(rows: unknown[], [position, name, ...rest]: string[], value: unknown): void {
  const at = Number(position);
  if (at > LAST_ROW) return;
  if (name === undefined) {
    rows[at] = value;
    return;
  }
  const row = (rows[at] ?? {}) as StoredRow;
  rows[at] = row;
  if (rest.length === 0) {
    row[name] = value;
    return;
  }
  const inner = (row[name] ?? []) as unknown[];
  row[name] = inner;
  put(inner, rest, value);
}
