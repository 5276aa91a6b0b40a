/*
 * Draws the window in which the user picks rows of a data view, with the number of picks below the
 * grid and the buttons to clear or confirm them. All state is the controller's.
 */
import { observer } from "mobx-react-lite";
import { Button } from "../../ui/buttons/Button";
import { PagingBar } from "../../ui/grid/paging/PagingBar";
import { GridWindow } from "../../ui/grid/view/GridWindow";
import { view } from "../../ui/screens";
import { ListWindowController } from "./ListWindowController";
import "./dataviews.css";

export default view(ListWindowController, (list: ListWindowController) => {
  const { inputs, grid, paging } = list;
  // Goes into the paging bar if there is one, else into a bar of its own once the grid exists.
  const count = <SelectionCount list={list} />;
  return (
    <GridWindow
      title={inputs.dataViewList.name ?? ""}
      grid={grid}
      width={1024}
      height="100%"
      maximizable
      className="dataview-gridview"
      buttons={<Actions list={list} />}
    >
      {paging ? (
        <PagingBar paging={paging}>{count}</PagingBar>
      ) : (
        grid && <div className="grid-paging">{count}</div>
      )}
    </GridWindow>
  );
});

/**
 * An observer of its own, so a pick redraws the count without the whole window.
 */
const SelectionCount = observer(({ list: { selectionCount } }: { list: ListWindowController }) => (
  <span className="selection-indicator">
    {selectionCount} {selectionCount > 1 ? "rows" : "row"} selected
  </span>
));

/**
 * Confirming nothing is allowed, but not before the grid is there.
 */
const Actions = observer(({ list }: { list: ListWindowController }) => (
  <>
    <Button disabled={list.selectionCount === 0} onClick={() => list.clearSelection()}>
      Clear Selection
    </Button>
    <span className="space" />
    <Button look="primary" disabled={!list.grid} onClick={list.confirm}>
      Confirm Selection
    </Button>
  </>
));
