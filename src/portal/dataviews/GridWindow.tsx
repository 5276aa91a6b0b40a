/*
 * Draws the window for a data view's grid from its controller's state, with a paging bar if the
 * rows are paged and a tools menu unless the data view is TQL.
 */
import { IconButton } from "../../ui/buttons/IconButton";
import { PagingBar } from "../../ui/grid/paging/PagingBar";
import { GridWindow } from "../../ui/grid/view/GridWindow";
import type { MenuEntry } from "../../ui/menus/MenuEntry";
import { view } from "../../ui/screens";
import { GridWindowController } from "./GridWindowController";
import "./dataviews.css";

export default view(GridWindowController, (window: GridWindowController) => {
  const { inputs, grid, paging } = window;
  // Only the drawing goes away; grid and filters live on in the controller.
  if (window.isAway) return null;
  // Being a function, it reads hasExports at each call.
  const tools = (): MenuEntry[] => [
    { text: "Export to Excel", glyph: "file-excel", run: () => window.exportToExcel() },
    {
      text: "Show Exports",
      glyph: "download",
      hidden: !window.hasExports,
      run: () => window.openDownloads(),
    },
  ];
  return (
    <GridWindow
      title={inputs.title}
      grid={grid}
      className="dataview-gridview"
      tools={
        !inputs.dataView.isTql && (
          <IconButton glyph="ellipsis" label="Tools" menu={tools} menuAlign="tr-br?" />
        )
      }
    >
      {paging && <PagingBar paging={paging} />}
    </GridWindow>
  );
});
