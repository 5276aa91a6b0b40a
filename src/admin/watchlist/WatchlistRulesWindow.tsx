import { GridWindow } from "../../ui/grid/view/GridWindow";
import { pageSize } from "../../ui/pageSize";
import { view } from "../../ui/screens";
import { WatchlistRulesController } from "./WatchlistRulesController";

const width = 1024;

export default view(WatchlistRulesController, ({ grid }: WatchlistRulesController) => (
  <GridWindow
    title="Watchlist Rules"
    grid={grid}
    width={width}
    height="100%"
    fullScreen={pageSize.width < width}
  />
));
