/*
 * Draws the grid of roles with a button to delete the selected one and another to add one.
 */
import { Button } from "../../ui/buttons/Button";
import { GridWindow } from "../../ui/grid/view/GridWindow";
import { view } from "../../ui/screens";
import { RolesController } from "./RolesController";
import "./rights.css";

/**
 * The two actions can be taken out of the controller because they are arrow functions there and
 * keep their "this".
 */
export default view(RolesController, ({ grid, addRole, removeRole }: RolesController) => (
  <GridWindow
    title="Manage User Roles"
    width={1440}
    height="90%"
    grid={grid}
    buttons={
      <>
        <Button glyph="trash-can" disabled={!grid.selected} onClick={removeRole}>
          Delete Role
        </Button>
        <Button glyph="plus" look="primary" onClick={addRole}>
          Add Role
        </Button>
      </>
    }
  />
));
