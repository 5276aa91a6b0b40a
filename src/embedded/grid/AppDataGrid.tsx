/*
 * Draws a `DataGridModel` as the shared grid, and around it the empty text, the row count, the
 * loading overlay, the filter panel and the tooltip of a dragged row. It observes the model, so
 * the panel opens and closes as `pendingFilters` is set and unset there.
 */
import { observer } from "mobx-react-lite";
import { useState } from "react";
import { Grid } from "../../ui/grid/view/Grid";
import { LoadingOverlay } from "../controls/LoadingOverlay";
import type { LoadState } from "../store/Slice";
import { useTranslate } from "../translations/useTranslate";
import type { DataGridModel } from "./DataGridModel";
import "./dataGrid.css";
import { GridFilterPanel } from "./GridFilterPanel";
import { ReorderTooltip, type RowReordering, useTouchRowReorder } from "./useTouchRowReorder";

interface AppDataGridProps<Row> {
  grid: DataGridModel<Row>;
  /** What a screen reader calls it. */
  label: string;
  loadState?: LoadState;
  hideFooter?: boolean;
  /** Says why there are no rows, or how to get some. */
  emptyText?: string;
  /** Lets rows be dragged by the handles of a `reorderColumn`. */
  rowReordering?: RowReordering<Row>;
}

/** Every table of the embedded pages. */
export const AppDataGrid = observer(function AppDataGrid<Row>(props: AppDataGridProps<Row>) {
  // Without a `loadState` the rows count as loaded, and an empty grid says so at once. In any
  // other state the empty text is held back.
  const { grid, label, loadState = "loaded", hideFooter, emptyText, rowReordering } = props;
  const isLoading = loadState === "loading";
  const { t } = useTranslate();
  // State rather than a ref, because the drag hook and the filter panel need the element: setting
  // it renders again, after a first render with null.
  const [root, setRoot] = useState<HTMLElement | null>(null);
  const dragged = useTouchRowReorder(root, grid, rowReordering);
  const count = grid.shared.rows.all.length;
  return (
    <div className="data-grid" ref={setRoot} aria-busy={isLoading}>
      <Grid grid={grid.shared} label={label} />
      {!count && loadState === "loaded" && (
        <p className="data-grid-empty">{emptyText ?? t("grid.no-rows")}</p>
      )}
      {!hideFooter && (
        <div className="data-grid-footer">
          {t("grid.footer-total-rows")} {count}
        </div>
      )}
      {isLoading && <LoadingOverlay />}
      {root && grid.pendingFilters && (
        <GridFilterPanel grid={grid} filters={grid.pendingFilters} root={root} />
      )}
      {dragged && <ReorderTooltip {...dragged} />}
    </div>
  );
});
