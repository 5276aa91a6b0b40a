/*
 * Builds the editable grid of users over the list that the model owns. New rows and removals
 * change that list directly, and after an edit the model is asked to drop users left empty.
 * Locking the users takes away editing, the new row and the remove button together.
 */
import { CreateTenantUser } from "../../data/tenants/CreateTenantUser";
import { actionColumn } from "../../ui/grid/columns/kinds/actionColumn";
import { idsColumn } from "../../ui/grid/columns/kinds/idsColumn";
import { textColumn } from "../../ui/grid/columns/kinds/textColumn";
import { GridModel } from "../../ui/grid/GridModel";
import { emailColumn } from "../columns";
import type { CreateModel } from "./CreateModel";

/** An organization's first users. It ends with one empty row for the next one. */
export function usersGrid(model: CreateModel): GridModel<CreateTenantUser> {
  // Read once, while the grid is built: the new row and the hidden column keep this value of
  // lockUsers.
  const { users, lockUsers, availableRoles } = model;
  const size = { flex: 2, minWidth: 100, sortable: false, cellWrap: true };
  const grid = new GridModel<CreateTenantUser>({
    source: users,
    readOnly: lockUsers,
    emptyText: "No users.",
    columnLines: true,
    newRow: lockUsers ? undefined : { create: () => new CreateTenantUser(), add: (user) => users.add(user) },
    columns: [
      emailColumn({ ...size, flex: 3, dataIndex: "email", emptyCellText: "Input email" }),
      textColumn({
        ...size,
        text: "Name",
        dataIndex: "name",
        emptyCellText: "Input name",
        editor: { xtype: "textfield" },
      }),
      idsColumn({
        ...size,
        text: "Roles",
        minWidth: 140,
        dataIndex: "roles",
        emptyCellText: "Input roles",
        names: availableRoles,
        editor: {},
      }),
      actionColumn(
        [
          {
            glyph: "trash-can",
            label: "Remove user",
            // The row that waits for the next user has nothing to remove.
            isHidden: (user) => user.isEmpty,
            press: (user) => users.remove(user),
          },
        ],
        { hidden: lockUsers },
      ),
    ],
  });
  grid.events.on("edit", () => model.dropEmptyUsers());
  return grid;
}
