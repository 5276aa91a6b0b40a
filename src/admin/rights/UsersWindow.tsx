/*
 * Draws the window for managing users and passes each action on to its controller. The search goes
 * straight to the grid, while the checkbox shows the controller's state and falls back by itself
 * if the deleted users can't be loaded.
 */
import { EmbeddedHost } from "../../core/embedding/EmbeddedHost";
import { Account } from "../../core/session/Account";
import { Button } from "../../ui/buttons/Button";
import { Field } from "../../ui/fields/Field";
import { SearchField } from "../../ui/fields/SearchField";
import { GridWindow } from "../../ui/grid/view/GridWindow";
import { pageSize } from "../../ui/pageSize";
import { view } from "../../ui/screens";
import "./rights.css";
import { UsersController } from "./UsersController";

/**
 * The export button needs a service level other than zero; Boolean keeps React from printing a 0
 * in its place.
 */
export default view(UsersController, (users: UsersController) => (
  <GridWindow
    title="Manage Users"
    className="users-window"
    grid={users.grid}
    bar={
      <>
        <SearchField
          autoFocus
          hint={searchHint(pageSize.width)}
          onSearch={(term) => users.grid.search(term)}
        />
        {Boolean(Account.getUser()?.serviceLevel) && (
          <EmbeddedHost componentName="VexoExportUsersAsCSVButton" />
        )}
      </>
    }
    buttons={
      <>
        <Button glyph="users" onClick={users.openRoles}>
          Manage User Roles
        </Button>
        <Field
          type="checkbox"
          boxLabel="Show Deleted Users"
          value={users.showsDeleted}
          onChange={users.showDeleted}
        />
        <span className="space" />
        <Button glyph="trash-can" disabled={!users.grid.selected} onClick={users.removeUsers}>
          Delete User
        </Button>
        <Button glyph="plus" look="primary" onClick={users.addUser}>
          Add User
        </Button>
      </>
    }
  />
));

/**
 * Shortens the hint with the page: the full text from 545 up, "Search" from 361 to 544, and
 * nothing at 360 or less.
 */
function searchHint(pageWidth: number): string {
  if (pageWidth >= 545) return "Name, email, user id";
  return pageWidth > 360 ? "Search" : "";
}
