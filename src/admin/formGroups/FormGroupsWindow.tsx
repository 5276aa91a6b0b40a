/*
 * Draws the grid of groups in a window. Administrators also get a button that switches to the
 * groups of everybody and stays pressed while these are shown.
 */
import { Button } from "../../ui/buttons/Button";
import { GridWindow } from "../../ui/grid/view/GridWindow";
import { view } from "../../ui/screens";
import { FormGroupsController } from "./FormGroupsController";

export default view(FormGroupsController, (groups: FormGroupsController) => (
  <GridWindow
    title="My Group Settings"
    grid={groups.grid}
    buttons={
      groups.isAdminUser && (
        <Button pressed={groups.adminViewEnabled} onClick={groups.toggleAdminView}>
          Admin View
        </Button>
      )
    }
  />
));
