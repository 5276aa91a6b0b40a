/*
 * Holds the users behind their window and carries out edits, deletion, recovery and the fill
 * handle. The constructor starts loading users and roles and listens for changes, so that on
 * closing it's known whether the lists of names elsewhere must be loaded again. Whether deleted
 * users are shown decides both what is loaded and what a deletion does. Marking users as deleted
 * runs on in the background, and a later load or the closing waits for it.
 */
import { observable } from "mobx";
import { wait } from "../../base/dates/clock";
import { Collection } from "../../base/records/Collection";
import { html } from "../../base/text/html";
import { copyDeep } from "../../base/values/copyDeep";
import { ZaduVoz } from "../../core/embedding/ZaduVoz";
import { Roles } from "../../data/roles/Roles";
import { nameAndEmail } from "../../data/users/describeUser";
import { ManageUser } from "../../data/users/ManageUser";
import { UserProfiles } from "../../data/users/UserProfiles";
import { RecordGrid } from "../../ui/grid/RecordGrid";
import { CellSelection } from "../../ui/grid/selection/CellSelection";
import type { Area } from "../../ui/grid/selection/Selection";
import type { AnyController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { RecordsController } from "../RecordsController";
import { rights } from "./rights";
import { userColumns } from "./userColumns";

/** What the fill handle copies. Never the fixed admin roles: a slip of the mouse would hand them out. */
const filledFields = new Set<string>(["userRoleIds", "divs", ...rights, "defaultNotify"]);

/**
 * Goes with the question only when users are erased. When they are merely marked, the question
 * names the users and nothing more.
 */
const FOR_GOOD = [
  "",
  "This can't be undone. Invited again, they have to be given access to their documents anew.",
  'To be able to recover them, tick "Show Deleted Users" first.',
];

/** Administrators manage the company's users and their rights. Every change is sent at once. */
export class UsersController extends RecordsController<ManageUser> {
  readonly users = new Collection(ManageUser, { storage: ManageUser.storage(), writesAtOnce: true });
  readonly grid: RecordGrid<ManageUser> = new RecordGrid({
    source: this.users,
    columns: userColumns((user) => this.recoverUser(user)),
    selection: new CellSelection({ rowSelect: true, extensible: true }),
    hasClipboard: true,
    emptyText: "No users.",
    // Ids are searched as well, through the setting below: "5f" finds nothing, but "5f3" finds the
    // user "5f3a".
    searchIn: (user) => [user.email, user.name],
    searchesIds: true,
  });
  @observable accessor showsDeleted = false;
  /**
   * Set by a committed update or by the removal of a saved user, and not reset: one such change is
   * enough for a reload on closing.
   */
  #hasChanges = false;
  /**
   * The latest run of #markDeleted, or undefined before the first.
   */
  #marking: Promise<void> | undefined;

  constructor(inputs: undefined, parent?: AnyController) {
    super(inputs, parent);
    this.grid.events.on("beforeselectionextend", (from, to) => this.#fill(from, to));
    this.users.events.on("update", (_user, _names, reason) => {
      if (reason === "commit") this.#hasChanges = true;
    });
    this.users.events.on("remove", (users) => {
      // A new row that is dropped before it was saved was in nobody's list of names.
      if (users.some((user) => !user.isNew)) this.#hasChanges = true;
    });
    this.whenEnded(() => this.#reloadProfiles());
    // The roles are needed too, as the columns look up their names and the rights they give.
    void this.loadOrClose(this.users, () => Roles.load());
  }

  /**
   * Hands over this very collection, so that a role deleted in the other window disappears from
   * the rows shown here.
   */
  openRoles = () => this.open("vexo-manage-roles", { userStore: this.users });

  addUser = () => this.grid.addEmpty();

  /** Users are only marked while deleted ones are listed; otherwise they go for good. */
  removeUsers = async () => {
    // Copied, as the selection can change while the question is open.
    const users = [...this.grid.selection.records];
    if (!users.length) return UI.ghostMsg("Select User(s).");
    if (!this.showsDeleted)
      return this.grid.deleteSelected((...deleted) => confirmDeletion(deleted, FOR_GOOD));
    // Not awaited: the window stays usable, and whoever depends on the outcome awaits #marking.
    if (await confirmDeletion(users)) this.#marking = this.#markDeleted(users);
  };

  async recoverUser(user: ManageUser): Promise<void> {
    if (await UI.confirm("Recover User?", user.description)) user.set({ del: false }, "edit");
  }

  showDeleted = async (incldel: boolean) => {
    if (incldel === this.showsDeleted) return;
    // Switched before the load, so that the checkbox follows the click at once; a failed load
    // switches it back.
    this.showsDeleted = incldel;
    const load = async () => {
      // Loading sooner could bring back users whose mark hasn't been set yet.
      await this.#marking;
      await this.users.load({ params: { incldel }, afterWrites: true });
    };
    // The column with the recover button appears only once the list with the deleted users has
    // arrived.
    if (await this.attempt(load)) this.grid.columns.find("del")?.change({ hidden: !incldel });
    else this.showsDeleted = !incldel;
  };

  async #markDeleted(users: readonly ManageUser[]): Promise<void> {
    for (const user of users) {
      // A new user has nothing on the server to mark, so the row is simply dropped.
      if (user.isNew) this.users.remove(user);
      else user.set({ del: true }, "edit");
      // The pause keeps the requests of a long selection apart, as each change is sent on its own.
      await wait(100);
    }
  }

  /** Copies the cells of one row into the rows above or below that the handle was dragged over. */
  #fill({ records: [source, ...more], columns }: Area<ManageUser>, to: Area<ManageUser>): void {
    // Fills only from a single row and over an equal number of columns, so dragging sideways
    // changes nothing.
    if (!source || more.length || to.columns.length !== columns.length) return;
    // Dragged across name, edit and userRoleIds, only the last two are copied.
    const filled = columns.filter(({ id }) => filledFields.has(id));
    this.users.batch(() => {
      // The target area can contain the source row itself, which must stay as it is.
      for (const user of to.records.filter((other) => other !== source)) {
        // Lists are copied, or two users would share one array of role ids. A missing value
        // becomes null.
        const values = new Map(filled.map((column) => [column, copyDeep(column.value(source)) ?? null]));
        this.grid.editing.changeRow(user, values, "fill");
      }
    });
  }

  /** Both layers keep a list of the users' names. */
  async #reloadProfiles(): Promise<void> {
    // The flag is read only after both waits, because a commit that comes in during them still
    // sets it.
    await this.#marking;
    await this.users.savedRecords();
    if (!this.#hasChanges) return;
    const layer = await ZaduVoz.getAppService();
    // The layer's list is loaded anew in any case, this program's own one only if it was loaded
    // before.
    await Promise.all([
      layer.getTenantUserService().loadUserProfiles(true),
      UserProfiles.isLoaded && UserProfiles.load(),
    ]);
  }
}

function confirmDeletion(
  users: readonly ManageUser[],
  consequences: readonly string[] = [],
): Promise<boolean> {
  return UI.confirmWarning(
    users.length > 1 ? "Delete Users?" : "Delete User?",
    html`${[...users.map(nameAndEmail), ...consequences]}`,
  );
}
