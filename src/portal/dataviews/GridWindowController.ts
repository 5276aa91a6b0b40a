import { expandFlatData } from "../../base/values/expandFlatData";
import type { DataViewInfo } from "../../data/dataViews/DataViewInfo";
import { DataViewService } from "../../data/dataViews/DataViewService";
import type { AnyController } from "../../ui/screens";
import { RowsController } from "./RowsController";
import { rowsGrid } from "./rowsGrid";

export interface GridWindowInputs {
  title: string;
  dataView: DataViewInfo;
  /** Only rows that come from these documents are shown. */
  formIds: readonly string[];
}

/** Shows what a data view makes of some documents. */
export class GridWindowController extends RowsController<GridWindowInputs> {
  constructor(inputs: GridWindowInputs, parent?: AnyController) {
    super(inputs, parent);
    void this.showGrid(async () => {
      const { dataView, formIds } = this.inputs;
      const query = { dataViewId: dataView.dataViewId ?? "", formIds, format: "flat" } as const;
      const { projection } = await DataViewService.query(query);
      return rowsGrid(dataView, projection.data.flatMap(expandFlatData));
    });
  }
}
