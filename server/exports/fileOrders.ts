import { type Static, Type } from "typebox";
import { flag, list, object, some, text, texts } from "../base/schemas.ts";
import { formQuery, rowFilter, rowsSource } from "../records/FormQuery.ts";

export const MOST_IN_SPREADSHEET = 1000;

const upTo = (maxItems: number) => list(text, { minItems: 1, maxItems });

/** What can be asked of each kind of file, by its path below "export/". */
export const fileOrders = {
  pdf: object({ formIds: upTo(1) }, { language: text, pageIds: texts }),
  file: object({ formIds: upTo(1) }),
  xls: some({
    formIds: list(text, { maxItems: MOST_IN_SPREADSHEET }),
    /** Stands for the documents where none are named. */
    formQuery,
    flat: flag,
  }),
  "excel/forms": object({ formIds: upTo(100), templateId: text, excelTemplateName: text }),
  "excel/exportcolumnsdataview": object(
    {
      dataViewId: text,
      columns: list(object({ dataIndex: text, name: text }), { minItems: 1, maxItems: 1000 }),
    },
    {
      ...rowsSource.properties,
      sort: object({ key: text, order: Type.Enum(["asc", "desc"]) }),
      /** The file holds the rows that the screen shows. */
      filters: list(rowFilter, { maxItems: 100 }),
    },
  ),
};

export type FileOrders = { [Kind in keyof typeof fileOrders]: Static<(typeof fileOrders)[Kind]> };
