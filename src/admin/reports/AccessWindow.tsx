/*
 * Draws the window in which access rows are added, edited and deleted, with its state taken from
 * `AccessController`. The buttons stay disabled until the stores are loaded, and deletion also
 * needs a selected row. The workspace field appears only once the controller has a workspace id.
 */
import { Button } from "../../ui/buttons/Button";
import type { BaseField } from "../../ui/fields/BaseField";
import { Field } from "../../ui/fields/Field";
import { GridWindow } from "../../ui/grid/view/GridWindow";
import { view } from "../../ui/screens";
import { AccessController } from "./AccessController";

export default view(AccessController, (access: AccessController) => {
  const { grid, storesLoaded, workspaceId } = access;
  const saveWhenDone = (field: BaseField) => {
    // Enter and then leaving the field calls this twice. `saveWorkspace` returns early when the
    // trimmed text equals the id it holds, so a value that was accepted isn't sent again.
    const save = () => void access.saveWorkspace(field);
    field.on("blur", save);
    field.on("specialkey", (_, { key }: KeyboardEvent) => void (key === "Enter" && save()));
  };
  return (
    <GridWindow
      title="Manage Insights Access"
      grid={grid}
      buttons={
        <>
          <Button
            glyph="folder-open"
            disabled={!storesLoaded}
            onClick={({ currentTarget }) => access.manageResources(currentTarget)}
          >
            Manage Resources
          </Button>
          {workspaceId !== undefined && (
            <Field
              type="textfield"
              label="Workspace"
              labelAlign="left"
              labelWidth={80}
              width={340}
              value={workspaceId}
              field={saveWhenDone}
            />
          )}
          <span className="space" />
          <Button glyph="trash-can" disabled={!storesLoaded || !grid.selected} onClick={access.deleteAccess}>
            Delete Access
          </Button>
          <Button glyph="plus" look="primary" disabled={!storesLoaded} onClick={access.addAccess}>
            Add Access
          </Button>
        </>
      }
    />
  );
});
