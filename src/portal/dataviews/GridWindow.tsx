import { Grid } from "../../ui/grid/view/Grid";
import { view } from "../../ui/screens";
import { Window } from "../../ui/windows/Window";
import { GridWindowController } from "./GridWindowController";
import "./dataviews.css";

export default view(GridWindowController, ({ inputs, grid, close }) => (
  <Window title={inputs.title} fullScreen className="dataview-window" onClose={() => close()}>
    {grid && <Grid grid={grid} label={inputs.title} />}
  </Window>
));
