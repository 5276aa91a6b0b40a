/*
 * Builds the columns for a grid of lists, in a short form for readers and a full one for editors.
 * Without the right to edit, the result is the name column alone. With it come three check
 * columns, the source that fills a list, the dividers and an upload button, whose press goes
 * straight to the function that the caller passes in.
 */
import type { List } from "../../data/lists/List";
import { dividersColumn } from "../../data/tenants/dividers";
import type { ColumnSettings } from "../../ui/grid/columns/ColumnSettings";
import { actionColumn } from "../../ui/grid/columns/kinds/actionColumn";
import { checkColumn } from "../../ui/grid/columns/kinds/checkColumn";
import { listColumn } from "../../ui/grid/columns/kinds/listColumn";
import { textColumn } from "../../ui/grid/columns/kinds/textColumn";

const sources = [
  { t: "Manual", v: "manual" },
  { t: "Users", v: "users" },
  { t: "Usernames", v: "usernames" },
];

export function listColumns(mayEdit: boolean, upload: (list: List) => unknown): ColumnSettings<List>[] {
  const name = textColumn<List>({
    text: "List Name",
    subtext: mayEdit ? "(double-click to edit)" : undefined,
    dataIndex: "name",
    flex: 1,
    minWidth: 150,
    emptyCellText: "Enter Name...",
    editor: {},
  });
  if (!mayEdit) return [name];
  return [
    name,
    switchColumn(
      "valueField",
      "Short\nValue",
      "Use separate value to save intead of descriptive text (i.e. a code)",
    ),
    switchColumn("filterField", "Filter\nValue", "Add ability to filter list by another value"),
    switchColumn("visibleToAll", "Visible\nTo All", "Can be viewed by all users as a reference"),
    listColumn({
      text: "Populate\nWith",
      tooltip: "List will be populated based on other sources.",
      dataIndex: "autoPopulate",
      width: 96,
      items: sources,
      valueField: "v",
      // The source's text appears only while the list's isPopulated is set, whatever autoPopulate
      // holds; any other list gets an empty text here.
      render: (source, list, { column }) => (list.isPopulated ? column.textFor(source, list) : ""),
      emptyCellText: "-",
      editor: {},
    }),
    dividersColumn({ dataIndex: "divs", width: 90, tooltip: "List will be restricted to these dividers." }),
    actionColumn(
      [
        {
          glyph: "cloud-arrow-up",
          label: "Upload",
          className: "list-upload",
          // The button is hidden only when a row is neither changed nor new, so either flag alone
          // is enough to show it.
          isHidden: ({ dirty, phantom }) => !dirty && !phantom,
          press: upload,
        },
      ],
      { id: "upload", text: "Upload", width: 68 },
    ),
  ];
}

/**
 * The switches share their width and have no filter, so a change here reaches all three.
 */
function switchColumn(dataIndex: ColumnSettings<List>["dataIndex"], text: string, tooltip: string) {
  return checkColumn<List>({ dataIndex, text, tooltip, width: 64, filter: false });
}
