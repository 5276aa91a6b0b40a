import { Collection } from "../../base/records/Collection";
import { text } from "../../base/records/fields";
import { record } from "../../base/records/record";
import { keyChoices } from "../../data/templates/keyChoices";
import type { Template } from "../../data/templates/Template";
import { RecordGrid } from "../../ui/grid/RecordGrid";

export class FieldRow extends record({ dataKey: text(""), description: text("") }) {}

/** The fields of a template, to look their names up in. */
export function fieldList(
  template: Template,
  title: string,
  { dragsRows = false } = {},
): RecordGrid<FieldRow> {
  const source = new Collection(FieldRow);
  source.loadData(keyChoices(template.keyMap).map(({ key, description }) => ({ dataKey: key, description })));
  return new RecordGrid<FieldRow>({
    source,
    dragsRows,
    hideableColumns: false,
    trackOver: true,
    emptyText: "No fields",
    searchIn: ({ description }) => [description],
    rowClass: () => (dragsRows ? "draggable" : undefined),
    columns: [{ dataIndex: "description", text: title, flex: 1, sortable: false, resizable: false }],
  });
}
