/*
 * Keeps the grid of user roles and carries out what its window offers. Edits go through the grid
 * into the shared Roles collection, while a deletion takes a longer path: reload the holders,
 * count them, ask, erase, and only then take the role's id out of the users and tags held here.
 * When the window has ended, the saved roles are handed to the embedded layer.
 */
import { runInAction } from "mobx";
import type { Collection } from "../../base/records/Collection";
import { ZaduVoz } from "../../core/embedding/ZaduVoz";
import type { Role } from "../../data/roles/Role";
import { Roles } from "../../data/roles/Roles";
import { Tags } from "../../data/tags/Tags";
import { dividersColumn } from "../../data/tenants/dividers";
import type { ManageUser } from "../../data/users/ManageUser";
import { nextTask } from "../../platform/inPortions";
import type { ColumnSettings } from "../../ui/grid/columns/ColumnSettings";
import { rowNumberColumn } from "../../ui/grid/columns/kinds/rowNumberColumn";
import { textColumn } from "../../ui/grid/columns/kinds/textColumn";
import { RecordGrid } from "../../ui/grid/RecordGrid";
import type { AnyController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { askBeforeWithdrawing, sharingColumn, templatesColumn } from "../columns";
import { RecordsController } from "../RecordsController";
import { restrictorColumn } from "../restrictorColumn";
import { levelColumn } from "./levelColumn";
import { rights } from "./rights";

/**
 * Narrowed to what a deletion needs: the records to search and a reload that brings in what others
 * have changed.
 */
export interface RolesInputs {
  /** The users of the opening window: a deleted role leaves their lists. */
  userStore: Pick<Collection<ManageUser>, "records" | "reload">;
}

/** Administrators define the roles that give users their rights on documents. Every change is sent at once. */
export class RolesController extends RecordsController<Role, RolesInputs> {
  readonly grid = new RecordGrid({
    source: Roles,
    columns: roleColumns(),
    emptyText: "No roles.",
    isForeign: (role) => role.syncInjectOriginId,
  });

  constructor(inputs: RolesInputs, parent?: AnyController) {
    super(inputs, parent);
    this.grid.events.on("beforeedit", (change) => askBeforeWithdrawing("role", change));
    this.whenEnded(handOverRoles);
    // Judged by the roles held at this moment, since nothing here waits for a load; the users'
    // window asks for them when it opens.
    if (!Roles.records.length) void this.addRole();
  }

  addRole = () => this.grid.addEmpty();

  removeRole = async () => {
    const role = this.grid.selected;
    if (!role) return UI.ghostMsg("Select 1 Role.");
    // A role that was never saved needs none of the steps below: no holders to look up, no
    // question and nothing to erase.
    if (role.isNew) return Roles.remove(role);
    const { userStore } = this.inputs;
    // Colleagues may have given it to others.
    if (!(await this.attempt(() => Promise.all([userStore.reload(), Tags.reload()])))) return;
    const { roleId = "" } = role;
    // Looked up only after the reload, so that the question gives current numbers. The same two
    // lists are used again once the role is erased.
    const users = userStore.records.filter((user) => user.userRoleIds.includes(roleId));
    const tags = Tags.records.filter((tag) => tag.userRoleIds.includes(roleId));
    if (!(await confirmDeletion(role, users.length, tags.length))) return;
    // If erasing fails, the method ends here and the holders keep the role's id, as the role still
    // exists.
    if (!(await this.attempt(() => Roles.erase(role)))) return;
    await nextTask(); // the role may have thousands of users
    // The server has done the same: nothing is sent.
    runInAction(() => {
      // New holders are skipped, as the server has no copy of them that it could have changed.
      for (const holder of [...users, ...tags].filter(({ isNew }) => !isNew))
        holder.load({ userRoleIds: holder.userRoleIds.filter((id) => id !== roleId) });
    });
  };
}

/**
 * The five rights add a column each, in the order of the rights list. The filter starts hidden and
 * can be shown from the column menu.
 */
function roleColumns(): ColumnSettings<Role>[] {
  return [
    rowNumberColumn(),
    textColumn({ text: "Role Id", dataIndex: "roleId", width: 220, hidden: true, readOnly: true }),
    textColumn({
      text: "Name*",
      dataIndex: "name",
      flex: 1,
      minWidth: 160,
      emptyCellText: "Enter Name...",
      editor: {},
    }),
    ...rights.map((right) => levelColumn<Role>(right)),
    restrictorColumn({ dataIndex: "restrictor", hidden: true }),
    dividersColumn({
      dataIndex: "divs",
      help: "Role will be restricted to these dividers. Does not apply to selected templates only.",
    }),
    templatesColumn({
      dataIndex: "templateIds",
      tooltip: "Role will apply to all or only selected templates.",
    }),
    sharingColumn({
      dataIndex: "syncInject",
      help: "Make role available to partners when sharing templates.",
    }),
  ];
}

function confirmDeletion({ name, syncInject }: Role, users: number, tags: number): Promise<boolean> {
  // Only 1 takes the singular: 3 users and 1 tag, but also 0 tags.
  const count = (number: number, noun: string) => `<b>${number}</b> ${noun}${number === 1 ? "" : "s"}`;
  const usage = `Currently applied to ${count(users, "user")} and ${count(tags, "tag")}.`;
  const warning =
    '<br><span class="warning-text">Users in partner accounts will also have this role removed.</span>';
  return UI.confirmWarning(`Delete Role "${name}"?`, syncInject ? usage + warning : usage);
}

/** The embedded pages keep a list of their own. */
async function handOverRoles(): Promise<void> {
  // Both waits run side by side, and if either fails nothing is handed over. The layer gets the
  // data of each role, not the records that this window edits.
  const [roles, layer] = await Promise.all([Roles.savedRecords(), ZaduVoz.getAppService()]);
  layer.getUserRoleService().setUserRoles(roles.map((role) => role.getData()));
}
