import { expandFlatData, expandNestedData } from "../../base/values/expandFlatData";
import { Request } from "../../core/requests/Request";
import { Account } from "../../core/session/Account";
import type { DataViewField } from "./DataViewInfo";

/** A row of a flat answer: values by field name, and the documents that they come from. */
export type DataViewRow = Readonly<Record<string, unknown>>;

/** What the rows come from. */
export interface RowsSource {
  /** Restricts the rows to these documents; an empty list doesn't. */
  formIds: readonly string[];
  /** The search whose documents count where none are named. */
  formQuery?: object;
}

export interface DataViewQuery extends RowsSource {
  dataViewId: string;
  /** Nested lists are spread over keys like "items.0.name", or come as lists. */
  format: "flat" | "nested";
  /** From 1. Without a page, all rows come. */
  page?: number;
  pageSize?: number;
  /** The place of the page's first row, from 0. */
  start?: number;
  filters?: readonly { field: string; op: string; value: unknown }[];
  sorting?: readonly { field: string; order: "ascending" | "descending" }[];
}

export interface DataViewAnswer {
  id: string;
  projection: { fields?: DataViewField[]; data: DataViewRow[] };
  /** Rows on all pages. */
  total?: number;
}

/** Runs data views, which the server puts together from the values of many documents. */
export const DataViewService = {
  async query(query: DataViewQuery): Promise<DataViewAnswer> {
    await Account.ensureLogin();
    return Request.post<DataViewAnswer>({ url: "dataviews/query", jsonData: query, accepts: hasRows });
  },

  expandFlatData,
  expandNestedData,
};

function hasRows(body: unknown): boolean {
  const { success, projection } = Object(body);
  return success !== false && success !== "false" && Array.isArray(projection?.data);
}
