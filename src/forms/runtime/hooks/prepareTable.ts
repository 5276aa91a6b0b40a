/*
 * Turns flat records of a document into the rows that a table starts with, column by column.
 * Nested columns are flattened first, then the records of each keyed column are split into row,
 * suffix and value and written into one shared list of rows. That list is filled up to the least
 * number of rows before the table gets it.
 */
import { childrenOf, type PageComponent } from "../../../base/templates/PageComponent";
import { removeKeyIndices, transferKey } from "../../../base/text/strings";
import type { DataEntry } from "../../../data/documents/DataEntry";
import type { TableControl } from "../controls";
import type { OpenForm } from "../OpenForm";

type Row = Record<string, unknown>;

/** Gives a table its rows. One that shows another one's can't add or remove any. */
export function prepareTable(form: OpenForm, table: TableControl): void {
  const { dataKey } = table;
  if (!dataKey) return;
  const tableKey = removeKeyIndices(dataKey);
  const isRepeated = form.repeaters.sourceOf(tableKey) !== undefined;
  const rows: Row[] = [];
  const repeatedColumns: string[] = [];

  for (const { key, xtype } of keyedColumns(table.get("columns") as PageComponent[])) {
    const source = isRepeated ? form.repeaters.sourceOf(`${tableKey}.${key}`) : undefined;
    if (source) repeatedColumns.push(key);
    const cells = form.document.getRecords(source ?? `${tableKey}.${key}`, xtype === "listcol");
    // Cells of a source are read under its key but stored under this column's key, so the two
    // names may differ.
    for (const { row, suffix, tag, value } of cellsOf(cells, dataKey, source ?? `${tableKey}.${key}`)) {
      rows[row] ??= {};
      if (tag) addTag(rows[row], key, tag, value);
      else rows[row][key + suffix] = value;
    }
  }

  const least = Number(table.get("rows") ?? 1);
  // With `rows` at 3, one stored row gives three and five stored rows stay five.
  rows.length = Math.max(rows.length, Number.isNaN(least) ? 1 : least);
  table.set({
    startRows: Array.from(rows, (row) => row ?? {}),
    repeatedColumns,
    isRepeated,
    ...(form.mode === "print" && { height: undefined, drawsAll: true }),
  });
}

function keyedColumns(columns: readonly PageComponent[]): (PageComponent & { key: string })[] {
  return columns.flatMap((column) => [
    ...(column.key ? [{ ...column, key: column.key }] : []),
    ...keyedColumns(childrenOf(column)),
  ]);
}

/** The cells of a column that lie in the same rows as the table itself. */
function* cellsOf(entries: readonly DataEntry[], tableKey: string, columnKey: string) {
  const path = transferKey(tableKey, columnKey).split(".");
  const name = path.pop()!;
  const start = `${path.join(".")}.`;
  for (const { k, v } of entries) {
    // With the start "t." and the name "a", "t.2.a-display" gives row 2 and the suffix "-display",
    // while "t.2.a.0._" gives row 2 and the tag "0", "_".
    const [row, field, ...tag] = k.slice(start.length).split(".");
    if (!k.startsWith(start) || !field) continue;
    yield {
      row: Number(row),
      suffix: field.slice(name.length),
      tag: tag.length > 0 ? tag : undefined,
      value: v,
    };
  }
}

/** A cell with several values holds a list, with an object for each of them. */
function addTag(row: Row, key: string, [position, property]: readonly string[], value: unknown): void {
  const tags = Array.isArray(row[key]) ? row[key] : [];
  tags[Number(position)] = { ...tags[Number(position)], [property]: value };
  row[key] = tags;
}
