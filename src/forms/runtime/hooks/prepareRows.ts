import { isInMoreRows, keyInRow, outerRow } from "../../../base/calculation/rowsOfKeys";
import type { DataEntry } from "../../../base/entries/DataEntry";
import { rowUnder } from "../../../base/entries/dataKeys";
import { childrenOf, type PageComponent } from "../../../base/templates/PageComponent";
import { removeKeyIndices, transferKey } from "../../../base/text/strings";
import type { BlockTable } from "../../controls/measurements/BlockTable";
import type { Repeatable } from "../../controls/rows/Repeatable";
import type { Table } from "../../controls/tables/Table";
import type { OpenForm } from "../OpenForm";
import { hideEmpty } from "./prepareField";

type Row = Record<string, unknown>;

/** Gives a repeatable panel or page set the number of rows that it begins with. */
export function prepareRows(form: OpenForm, container: Repeatable): void {
  const { dataKey } = container;
  if (form.mode === "print") container.set({ drawsAll: true });
  if (!dataKey) return;
  const { document, repeaters } = form;
  const isTarget = repeaters.sourceOf(removeKeyIndices(dataKey)) !== undefined;
  const own = document.countData(dataKey);
  const repeated = isTarget ? document.countData(repeaters.toSource(dataKey)) : countShownRows(form, dataKey);
  const filled = Math.max(own, repeated);

  const rows = Number(container.get("rows") ?? Number.NaN);
  if (container.type === "dynamicpanel" && form.isReadOnly && !filled && !rows) {
    container.lock({ rows: 0 });
    return;
  }
  container.set({
    rowsAtStart: Math.max(Number.isNaN(rows) ? 1 : rows, filled),
    ...(isTarget && { toolbar: false }),
    isRowEmpty(row: number) {
      container.children[row]?.flush(); // what is typed and not written yet
      form.values.flush();
      return !document.anyData(`${container.dataKey}.${row}.`);
    },
  });
  if (container.type === "dynamicpages") form.captions.follow(container);
}

/** How many rows a part needs for what its fields show of another part's rows. */
function countShownRows({ document, repeaters }: OpenForm, dataKey: string): number {
  const rows = repeaters.shownInRowsOf(removeKeyIndices(dataKey)).flatMap((source) => {
    const path = `${keyInRow(dataKey, source.slice(0, source.lastIndexOf(".")))}.`;
    return document.getRecords(source).map(({ k }) => rowUnder(path, k)?.row ?? -1);
  });
  return rows.reduce((most, row) => Math.max(most, row + 1), 0);
}

/** Gives a table its rows. One that shows another one's can't add or remove any. */
export function prepareTable(form: OpenForm, table: Table): void {
  const { dataKey } = table;
  if (!dataKey) return;
  const tableKey = removeKeyIndices(dataKey);
  const isRepeated = form.repeaters.sourceOf(tableKey) !== undefined;
  const rows: Row[] = [];
  /** What all rows show of a field that lies around them. */
  const shared: Row = {};
  const repeatedColumns: string[] = [];

  const outer = outerRow(dataKey);
  for (const { key, xtype } of keyedColumns(table.get("columns") as PageComponent[])) {
    const source = form.repeaters.sourceOf(`${tableKey}.${key}`);
    if (source) repeatedColumns.push(key);
    const columnKey = source ?? `${tableKey}.${key}`;
    const outerRows = outer === undefined ? undefined : [outer];
    const cells = form.document.getRecords(columnKey, xtype === "listcol", undefined, outerRows);
    if (cells.length === 0) continue;
    if (isInMoreRows(`${tableKey}.${key}`, columnKey))
      putShared(shared, key, cells, keyInRow(dataKey, columnKey));
    else putCells(rows, key, cells, transferKey(dataKey, columnKey));
  }

  const least = Number(table.get("rows") ?? 1);
  rows.length = Math.max(rows.length, Number.isNaN(least) ? 1 : least);
  table.set({
    startRows: Array.from(rows, (row) => ({ ...row, ...shared })),
    repeatedColumns,
    isRepeated,
    ...(form.mode === "print" && { height: undefined, drawsAll: true }),
  });
}

/** Gives a measurement table its rows and its format. */
export function prepareMeasurements(form: OpenForm, table: BlockTable): void {
  const { dataKey } = table;
  if (form.mode === "print") table.set({ drawsAll: true });
  if (!dataKey) return;
  const rows: unknown[] = [];
  for (const { k, v } of form.document.getRecords(dataKey, true)) {
    const rest = k.slice(dataKey.length + 1);
    if (rest === "format") table.set({ format: v });
    else if (k[dataKey.length] === ".") put(rows, rest.split("."), v);
  }
  if (rows.length === 0) {
    hideEmpty(form, table);
    return;
  }
  table.set({ value: Array.from(rows, (row) => row ?? {}) });
}

function keyedColumns(columns: readonly PageComponent[]): (PageComponent & { key: string })[] {
  return columns.flatMap((column) => [
    ...(column.key ? [{ ...column, key: column.key }] : []),
    ...keyedColumns(childrenOf(column)),
  ]);
}

function putShared(row: Row, key: string, values: readonly DataEntry[], sourceKey: string): void {
  for (const { k, v } of values) if (k.startsWith(sourceKey)) row[key + k.slice(sourceKey.length)] = v;
}

/** Puts in those cells that lie in the same rows as the table itself, and so under the column's key. */
function putCells(rows: Row[], key: string, cells: readonly DataEntry[], columnKey: string): void {
  const path = columnKey.slice(0, columnKey.lastIndexOf(".") + 1);
  const nameLength = columnKey.length - path.length;
  for (const { k, v } of cells) {
    const dot = k.indexOf(".", path.length);
    if (!path || dot < 0 || !k.startsWith(path)) continue;
    const row = Number(k.slice(path.length, dot));
    const rest = k.slice(dot + 1 + nameLength);
    rows[row] ??= {};
    if (rest.includes(".")) addTag(rows[row], key, rest.split(".").slice(1), v);
    else rows[row][key + rest] = v;
  }
}

/** A cell with several values holds a list, with an object for each of them. */
function addTag(row: Row, key: string, [position, property]: readonly string[], value: unknown): void {
  const tags = Array.isArray(row[key]) ? row[key] : [];
  tags[Number(position)] = { ...tags[Number(position)], [property]: value };
  row[key] = tags;
}

/** Positions lead into lists, names into rows; what is missing on the way is made. */
function put(rows: unknown[], [position, name, ...rest]: string[], value: unknown): void {
  const at = Number(position);
  if (name === undefined) {
    rows[at] = value;
    return;
  }
  const row = (rows[at] ?? {}) as Row;
  rows[at] = row;
  if (rest.length === 0) {
    row[name] = value;
    return;
  }
  const inner = (row[name] ?? []) as unknown[];
  row[name] = inner;
  put(inner, rest, value);
}
