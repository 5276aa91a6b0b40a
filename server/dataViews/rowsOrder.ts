/*
 * Turns a user's query on a data view into the plain order from which rows are made. The
 * projection supplies the fields, and its selection, limited by the caller's access, supplies the
 * conditions on documents.
 */
import { FormAccess } from "../forms/FormAccess.ts";
import type { StoredDataView } from "../records/DataView.ts";
import type { RowsSource } from "../records/FormQuery.ts";
import type { Caller } from "../session/Caller.ts";
import type { Store } from "../store/openStore.ts";
import type { RowsOrder } from "./makeRows.ts";
import { Projection } from "./Projection.ts";

interface RowsQuery
  extends RowsSource,
    Partial<Pick<RowsOrder, "filters" | "sorting" | "start" | "pageSize">> {
  format?: string;
  page?: number;
}

/** What a thread needs to make the rows of a data view that a user may see. */
export function rowsOrder(
  store: Store,
  caller: Caller,
  view: StoredDataView,
  query: RowsQuery = {},
): RowsOrder {
  // Other views ignore the query's filters, sorting and paging, and give all rows. Page 3 of 50
  // rows starts at 100; a given start wins over the page.
  const { filters = [], sorting = [], page = 1, pageSize, start } = view.isTql ? query : {};
  const projection = new Projection(store, view);
  return {
    view,
    fields: projection.fields,
    caller,
    where: projection.select(new FormAccess(store, caller), query).where,
    isNested: query.format === "nested",
    filters,
    sorting,
    start: start ?? (page - 1) * (pageSize ?? 0),
    pageSize,
  };
}
