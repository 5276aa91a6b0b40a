/*
 * Turns rows of a data view into records and asks the server for them, either a page at a time or
 * by id. Grid state goes in through pageOf, which translates sorters and filters into the query's
 * terms. Both pageOf and find pass through the private read, which flattens the answer into
 * records by way of recordsOf. The reader keeps no state between calls beyond what its constructor
 * sets. An export can use filtersOf without a reader.
 */
import { formatDate } from "../../base/dates/formatDate";
import { capitalized } from "../../base/text/strings";
import type { GridView } from "../../data/dataViews/DataViewInfo";
import {
  type DataViewQuery,
  type DataViewRow,
  DataViewService,
  type RowsSource,
} from "../../data/dataViews/DataViewService";
import { isUnread } from "../../ui/grid/filters/ColumnFilters";
import { BLANK } from "../../ui/grid/filters/cellParts";
import type { GridModel } from "../../ui/grid/GridModel";
import type { Page } from "../../ui/grid/paging/Paging";
import { RowRecord } from "./RowRecord";

type Filters = NonNullable<DataViewQuery["filters"]>;

/** Makes records of a data view's rows, and reads them from the server page by page. */
export class DataViewReader {
  readonly #inlineColumns: string[];

  constructor(
    readonly dataViewId: string,
    readonly source: RowsSource,
    readonly gridView: GridView,
  ) {
    // Columns that aren't inline, or have no dataIndex, add nothing to the list.
    this.#inlineColumns = (gridView.columns ?? []).flatMap(
      ({ inline, dataIndex }) => (inline && dataIndex) || [],
    );
  }

  recordsOf(rows: readonly DataViewRow[]): RowRecord[] {
    const records: RowRecord[] = [];
    /** How many rows there are of the same documents so far. */
    const counts = new Map<string, number>();
    for (const row of rows)
      for (const expanded of DataViewService.expandFlatData(row, this.#inlineColumns)) {
        // One row can expand to several records, so the documents' ids alone aren't unique. A row
        // of document 1 with two items gives "1-0" and "1-1".
        const origin = String(row._formIds);
        const count = counts.get(origin) ?? 0;
        counts.set(origin, count + 1);
        records.push(new RowRecord(expanded, this.gridView.idProperty, `${origin}-${count}`));
      }
    return records;
  }

  /** A page of the rows as the user has sorted and filtered them in the grid. */
  pageOf(grid: GridModel<RowRecord>, page: number, pageSize: number): Promise<Page<RowRecord>> {
    const { idProperty } = this.gridView;
    // With an idProperty set, rows whose id is null are left out by the server, so they take no
    // places on a page.
    const filters = [
      ...filtersOf(grid),
      ...(idProperty ? [{ field: idProperty, op: "Ne", value: null }] : []),
    ];
    const sorting = grid.rows.sorters.map(({ id, descending }) => ({
      field: grid.columns.find(id)?.settings.dataIndex ?? id,
      order: descending ? ("descending" as const) : ("ascending" as const),
    }));
    return this.#read({
      page,
      pageSize,
      start: (page - 1) * pageSize,
      sorting: sorting.length ? sorting : undefined,
      filters: filters.length ? filters : undefined,
    });
  }

  /** A record for each of these ids that the server knows. Rows may share an id, and push others to a later page. */
  async find(ids: readonly unknown[]): Promise<RowRecord[]> {
    const found = new Map<string | undefined, RowRecord>();
    const field = this.gridView.idProperty ?? "id";
    let missing = ids;
    // Asking for 27, 28, 29 and "gone" when 27 and 28 have two rows each fills the page of four
    // with those two. The next round asks for 29 and "gone", gets one row for two places, and
    // ends.
    while (missing.length) {
      const { records, count } = await this.#read({
        page: 1,
        pageSize: missing.length,
        filters: [{ field, op: "In", value: missing }],
      });
      for (const record of records) if (!found.has(record.getId())) found.set(record.getId(), record);
      const still = missing.filter((id) => !found.has(String(id)));
      // A page that isn't full has no successor, and a round that finds nothing new would repeat
      // forever.
      missing = count < missing.length || still.length === missing.length ? [] : still;
    }
    return [...found.values()];
  }

  async #read(paging: Partial<DataViewQuery>): Promise<Page<RowRecord>> {
    const { dataViewId, source } = this;
    const answer = await DataViewService.query({ dataViewId, ...source, format: "flat", ...paging });
    const { data } = answer.projection;
    const total = Number.parseInt(String(answer.total), 10);
    // The count is of rows as served, before they expand, since find compares it with the page
    // size.
    return {
      records: this.recordsOf(data),
      count: data.length,
      total: Number.isNaN(total) ? undefined : total,
    };
  }
}

/** What the user has filtered the grid by, as the server reads it. */
export function filtersOf({ columns, filters }: GridModel<RowRecord>): Filters {
  return columns.every.flatMap((column) => {
    const { dataIndex: field = column.id } = column.settings;
    return Object.entries(filters.of(column) ?? {}).map(([operator, value]) => {
      if (isUnread(value)) return { field, op: "In", value: [] };
      // An "eq" on false is sent as "==", while "gt" becomes "Gt".
      const op = typeof value === "boolean" ? "==" : capitalized(operator);
      return { field, op, value: sentValue(value) };
    });
  });
}

function sentValue(value: unknown): unknown {
  if (Array.isArray(value)) return value.map((each) => (each === BLANK ? "" : each));
  return value instanceof Date ? formatDate(value, "Y-m-d") : value;
}
