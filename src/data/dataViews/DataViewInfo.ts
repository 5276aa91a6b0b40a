import { flag, list, text, value } from "../../base/records/fields";
import { record } from "../../base/records/record";
import { loaded } from "../../base/records/records";
import { apiStorage } from "../apiStorage";

export interface DataViewField {
  /** The row's member; dotted for a value of a nested list. */
  name: string;
  type?: string;
}

/** How a data view is shown as a grid. */
export interface GridView {
  columns?: readonly { dataIndex: string; text?: string }[];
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
    const { data } = await storage.read({ params });
    return data.map((row) => loaded(DataViewInfo, row));
  }
}
