import { flag, list, text, value } from "../../base/records/fields";
import { record } from "../../base/records/record";
import { loaded } from "../../base/records/records";
import { apiStorage } from "../apiStorage";

export interface DataViewField {
  /** The row's member; dotted for a value of a nested list. */
  name: string;
  type?: string;
}

/** A column as the view's administrator has written it. */
export interface DataViewColumn {
  dataIndex?: string;
  text?: string;
  /** The values of a nested list stand together in one cell. */
  inline?: boolean;
  /** A formula over a group's values, such as "sum({group.items_qty})". */
  summary?: string;
  /** "{value}" stands for the summary. */
  summaryLabel?: string;
  filter?: string | DataViewFilter;
  /** A color that begins with "#", or a formula over `value` that gives one. */
  styles?: { bgColor?: string };
  format?: string;
  width?: number;
  flex?: number;
  align?: "left" | "center" | "right";
  hidden?: boolean;
  sortable?: boolean;
  /** The kind of column, for a field whose type asks for none. */
  xtype?: string;
  /** The name of a way to show texts, such as "uppercase". */
  renderer?: string;
  /** The field to sort by in place of its own. */
  sorter?: string | { property?: string };
}

export interface DataViewFilter {
  type?: string;
  /** Where the options come from: one of the company's lists, or a reference table. */
  list?: { type?: "user" | "default"; id?: string; valueField?: string };
  options?: readonly unknown[];
}

/** How a data view is shown as a grid. */
export interface GridView {
  columns?: readonly DataViewColumn[];
  groupField?: string;
  showTags?: boolean;
  canOpenForm?: boolean;
  /** The field that identifies a row. Pages from the server leave out rows without it. */
  idProperty?: string;
}

/** A table that the server puts together from the values of many documents. */
export class DataViewInfo extends record(
  {
    dataViewId: text(),
    name: text(),
    /** The server pages, sorts and filters the rows. */
    isTql: flag(),
    projection: value<object>(),
    fields: list<DataViewField>(),
    gridView: value<GridView>(),
    /** The page that shows it in place of a grid. */
    customViewBaseUrl: text(),
  },
  { id: "dataViewId" },
) {
  /** The data views that apply to documents of these templates, or those of them that are named. */
  static async findFor(params: { templateIds: string[]; dataViewIds?: string[] }): Promise<DataViewInfo[]> {
    const storage = apiStorage("dataviews/info", { readBy: "POST" });
    const { data } = await storage.read({ params: { ...params, page: 1, start: 0, limit: 25 } });
    return data.map((row) => loaded(DataViewInfo, row));
  }
}
