import { type Static, Type } from "typebox";
import { anything, flag, list, number, object, some, text, texts, withOthers } from "../base/schemas.ts";
import type { Owned } from "./records.ts";

const FIELD_NAME = /^\p{L}[^.]*(?:\.\p{L}[^.]*)*$/u;

/** For each field of the view, the data key that fills it: { "Items.Qty": "lines.pieces" }. */
const keys = Type.Refine(
  Type.Record(text, text),
  (given) => Object.keys(given).every((name) => FIELD_NAME.test(name)),
  () => "must have names whose parts begin with a letter",
);

const column = some({
  dataIndex: text,
  text,
  inline: flag,
  summary: text,
  summaryLabel: text,
  filter: anything,
  styles: some({ bgColor: text }),
  format: text,
  width: number,
  flex: number,
});

export type DataViewColumn = Static<typeof column>;

/** A data view as administrators write it. Other members, such as `query` and `tqlQuery`, are only kept. */
export const dataViewDefinition = withOthers(
  object(
    { name: text },
    {
      /** The server pages, sorts and filters the rows. */
      isTql: flag,
      /** Pages of rows come without the total. */
      omitTotal: flag,
      /** Offered for the documents of every template. */
      isGlobal: flag,
      /** False keeps it out of the menus of documents. */
      isSelection: flag,
      /** The templates whose documents offer it; those that it reads when there are none. */
      templateIds: texts,
      projection: some({ templateProjections: list(object({ templateId: text, keys })) }),
      gridView: some({
        columns: list(column),
        groupField: text,
        idProperty: text,
        showTags: flag,
        canOpenForm: flag,
      }),
      customViewBaseUrl: text,
    },
  ),
);

/** Values of documents, laid out as the rows of a table. */
export type StoredDataView = Static<typeof dataViewDefinition> & Owned & { dataViewId: string };
