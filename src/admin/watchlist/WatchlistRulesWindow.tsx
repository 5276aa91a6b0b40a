/*
 * Shows the rules grid in a window that takes the full screen once the page is narrower than the
 * window's own 1024.
 */
import { GridWindow } from "../../ui/grid/view/GridWindow";
import { pageSize } from "../../ui/pageSize";
import { view } from "../../ui/screens";
import { WatchlistRulesController } from "./WatchlistRulesController";

const WIDTH = 1024;

export default view(WatchlistRulesController, ({ grid }: WatchlistRulesController) => (
  <GridWindow
    title="Watchlist Rules"
    grid={grid}
    width={WIDTH}
    height="100%"
    fullScreen={pageSize.width < WIDTH}
  />
));
