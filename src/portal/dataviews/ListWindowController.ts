import type { DataViewList } from "../../data/dataViews/DataViewList";
import { DataViewLists } from "../../data/dataViews/DataViewLists";
import type { DataViewRow } from "../../data/dataViews/DataViewService";
import { RowSelection } from "../../ui/grid/selection/RowSelection";
import type { AnyController } from "../../ui/screens";
import type { RowRecord } from "./RowRecord";
import { RowsController } from "./RowsController";
import { rowsGrid } from "./rowsGrid";

export interface ListWindowInputs {
  dataViewList: DataViewList;
  isMultiSelect: boolean;
  /** The values chosen before. */
  selection: readonly unknown[];
  /** The member of a row that is its value. */
  selectionKey: string;
}

/** Lets the user choose among the rows of a data view. Answers the chosen ones. */
export class ListWindowController extends RowsController<ListWindowInputs, readonly DataViewRow[]> {
  readonly selection: RowSelection<RowRecord>;

  constructor(inputs: ListWindowInputs, parent?: AnyController) {
    super(inputs, parent);
    this.selection = new RowSelection({ mode: inputs.isMultiSelect ? "multi" : "single", checkOnly: true });
    void this.showGrid(async () => {
      const { dataViewList, selectionKey, selection } = this.inputs;
      const rows = await DataViewLists.getListItems(dataViewList.dataViewId ?? "");
      const grid = rowsGrid(dataViewList, uniqueBy(selectionKey, rows), this.selection);
      this.selection.select(grid.rows.records.filter((row) => selection.includes(row.get(selectionKey))));
      return grid;
    });
  }

  confirm = () => this.close(this.selection.records.map((row) => row.getData()));
}

/** Each value can be chosen once; rows without one can't be chosen. */
function uniqueBy(key: string, rows: readonly DataViewRow[]): DataViewRow[] {
  const byValue = new Map(rows.map((row) => [row[key], row]));
  return [...byValue.values()].filter((row) => (row[key] ?? null) !== null);
}
