import { array } from "../../base/records/array";
import { list } from "../../base/records/fields";
import { record } from "../../base/records/record";
import { type DataViewField, DataViewInfo } from "./DataViewInfo";
import type { DataViewRow } from "./DataViewService";

/** A data view whose rows are the items of form fields. */
export class DataViewList extends record(
  {
    /** What a field can store with the chosen item. Values of nested lists can't be. */
    customFields: list<DataViewField>({ from: "fields", read: readCustomFields }),
    /** The rows; none while they haven't been loaded. */
    items: array<DataViewRow>(),
  },
  {},
  DataViewInfo,
) {}

function readCustomFields(fields: unknown): DataViewField[] {
  return Array.isArray(fields) ? fields.filter(({ name }: DataViewField) => !name.includes(".")) : [];
}
