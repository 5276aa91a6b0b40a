/*
 * Describes the grid in which printers are listed, edited and deleted. It shows the shared
 * Printers list directly, while the selection and the deletion belong to the caller. It starts
 * read-only with the delete column hidden, and the caller changes both by way of the model,
 * finding that column by its id "delete".
 */
import { actionColumn } from "../../ui/grid/columns/kinds/actionColumn";
import { textColumn } from "../../ui/grid/columns/kinds/textColumn";
import { GridModel } from "../../ui/grid/GridModel";
import type { RowSelection } from "../../ui/grid/selection/RowSelection";
import { isPrinterAddress, type Printer } from "./Printer";
import { Printers } from "./Printers";

/** The list of printers. Its rows can be changed once it is no longer read-only. */
export function printerGrid(
  selection: RowSelection<Printer>,
  remove: (printer: Printer) => unknown,
): GridModel<Printer> {
  // Without sorting or filters in the columns, the empty row offered for typing keeps its place at
  // the end.
  const common = { sortable: false, filter: false } as const;
  return new GridModel<Printer>({
    source: Printers,
    selection,
    readOnly: true,
    emptyText: "Click Edit to add printers",
    columns: [
      textColumn({
        ...common,
        dataIndex: "name",
        text: "Printer",
        flex: 1,
        emptyCellText: "Input name",
        editor: { allowBlank: false },
      }),
      textColumn({
        ...common,
        dataIndex: "url",
        text: "IP Address",
        width: 126,
        emptyCellText: "Input url",
        editor: { allowBlank: false, validator: checkAddress },
      }),
      actionColumn(
        [
          {
            glyph: "trash",
            label: "Delete",
            // A blank row has no printer to delete.
            isDisabled: (printer: Printer) => printer.isBlank,
            press: remove,
          },
        ],
        { id: "delete", width: 44, hidden: true },
      ),
    ],
  });
}

/**
 * Returns the complaint, or undefined when the address is good. Spaces around it are ignored, and
 * null becomes the text "null", which is refused.
 */
function checkAddress(value: unknown): string | undefined {
  return isPrinterAddress(String(value).trim()) ? undefined : "This is no IP address, such as 192.168.1.20.";
}
