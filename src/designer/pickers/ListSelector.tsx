/*
 * Shows the grid that `ListSelectorController` fills, in a window titled "Select List".
 */
import { GridWindow } from "../../ui/grid/view/GridWindow";
import { view } from "../../ui/screens";
import { ListSelectorController } from "./ListSelectorController";

export default view(ListSelectorController, ({ grid }) => (
  <GridWindow title="Select List" grid={grid} width={640} height="100%" />
));
