import { type SummaryKind, summarize } from "../numbers/summarize";
import type { KeyMapRow } from "../templates/KeyMapRow";
import { addToGroup } from "../values/groupBy";
import { onceFor } from "../values/onceFor";
import type { Derived, DerivingForm } from "./Derived";
import { HiddenRows } from "./HiddenRows";
import type { RowSet } from "./RowSet";
import { isInMoreRows } from "./rowsOfKeys";

/** What a table adds up below one of its columns; both keys without row indices. */
interface TableTotal {
  /** Where documents store it. */
  key: string;
  column: string;
  kind: SummaryKind;
}

const TOTAL = /^(.+)-(sum|average|min|max|count)$/s;

/** The totals of a template's tables: "tbl-amount-sum" is that of the column "tbl.amount". */
export const totalsOf = onceFor((keyMap: readonly Pick<KeyMapRow, "key">[]): readonly TableTotal[] => {
  const candidates = keyMap.flatMap(({ key }) => {
    const [, name, kind] = TOTAL.exec(key) ?? [];
    return name ? { key, name, kind: kind as SummaryKind } : [];
  });
  if (candidates.length === 0) return [];
  const columns = new Map(
    keyMap.map(({ key }) => {
      const end = key.lastIndexOf(".");
      return [end < 0 ? "" : `${key.slice(0, end)}-${key.slice(end + 1)}`, key];
    }),
  );
  return candidates.flatMap(({ key, name, kind }) => {
    const column = columns.get(name);
    return column ? { key, column, kind } : [];
  });
});

/** Works a table's total out from the rows that the table shows: those that a rule hides don't count. */
export class Total implements Derived {
  readonly target: string;
  readonly names: readonly string[];
  readonly #path: string;
  readonly #hidden: HiddenRows;

  constructor(
    readonly form: DerivingForm,
    readonly total: TableTotal,
  ) {
    const { key, column } = total;
    const path = column.slice(0, column.lastIndexOf(".") + 1);
    this.target = key;
    this.#path = path;
    this.#hidden = new HiddenRows(form, path);
    this.names = [...new Set([column, ...this.#hidden.names])];
  }

  results(rows: RowSet): Map<string, unknown> {
    const { column, kind } = this.total;
    const suffix = `-${column.slice(this.#path.length)}-${kind}`;
    const values = this.#valuesByRow(rows);
    for (const row of this.#hidden.among([...values.keys()], rows)) values.delete(row);

    // A table without any values has no total, unless it had some: then nothing is left to add up.
    const stored = this.form.document.getRecords(this.target, false, undefined, rows.listed);
    const byTable = new Map<string, unknown[]>(stored.map(({ k }) => [k.slice(0, -suffix.length), []]));
    for (const [row, value] of values)
      addToGroup(byTable, row.slice(0, row.lastIndexOf(".", row.length - 2)), value);
    return new Map(
      Array.from(byTable, ([table, all]) => {
        const key = table + suffix;
        return [key, this.#isUnclear(all) ? this.form.document.getValue(key) : summarize(all, kind)];
      }),
    );
  }

  /** What a column of numbers has left of texts, such as "1,234", only its user's marks can tell. */
  #isUnclear(values: readonly unknown[]): boolean {
    const { marks, calculationEngine } = this.form;
    const { column, kind } = this.total;
    if (marks || kind === "count" || calculationEngine.getDataFieldType(column) !== "number") return false;
    return values.some((value) => typeof value === "string" && /\d,\d/.test(value));
  }

  /** What the column holds, by the path of the row: "tbl.3.". */
  #valuesByRow(rows: RowSet): Map<string, unknown> {
    const { column } = this.total;
    const { inputs, repeaters } = this.form;
    // What all rows show of a field around them is nothing of their own to add up.
    if (isInMoreRows(column, repeaters.sourceOf(column) ?? column)) return new Map();
    const input = inputs.valuesOf(column, rows);
    const end = column.slice(this.#path.length - 1);
    const values = new Map<string, unknown>();
    for (const { k, v } of "records" in input ? input.records : []) {
      if (k.endsWith(end)) values.set(k.slice(0, 1 - end.length), v);
      else values.set(k.slice(0, k.lastIndexOf(`${end}.`) + 1), true); // a cell with several items
    }
    return values;
  }
}
