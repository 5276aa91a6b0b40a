/*
 * Runs the window for groups of documents: one collection and one grid serve both the user's own
 * groups and, for administrators, those of everybody. Switching between the two settles what is
 * unsaved, then changes the storage's address and the columns before loading again. Two listeners
 * on the grid can refuse an edit, one before it starts and one when its value is checked. When the
 * controller ends, the lists kept elsewhere are loaded anew.
 */
import { action, observable } from "mobx";
import { Collection } from "../../base/records/Collection";
import { html } from "../../base/text/html";
import { ZaduVoz } from "../../core/embedding/ZaduVoz";
import { Account } from "../../core/session/Account";
import { FormGroups } from "../../data/formGroups/FormGroups";
import { ManageFormGroup } from "../../data/formGroups/ManageFormGroup";
import { Roles } from "../../data/roles/Roles";
import { UserProfiles } from "../../data/users/UserProfiles";
import type { CellChange } from "../../ui/grid/editing/CellChange";
import { blankRowOf, RecordGrid } from "../../ui/grid/RecordGrid";
import type { AnyController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { templateNames } from "../names";
import { RecordsController } from "../RecordsController";
import { formGroupColumns } from "./formGroupColumns";

const adminRoles = ["Admin", "TemplateDesign", "WorkflowAdmin"];

/** Users set up their groups of documents, administrators those of everybody. Every change is sent at once. */
export class FormGroupsController extends RecordsController<ManageFormGroup> {
  /**
   * Has to be declared above `grid`, as do the storage and the collection: fields are initialized
   * in order, and the grid's settings read the collection and call `#columns`, which reads this
   * flag.
   */
  @observable accessor adminViewEnabled = false;
  readonly #storage = ManageFormGroup.storage();
  readonly #groups = new Collection(ManageFormGroup, { storage: this.#storage, writesAtOnce: true });
  readonly grid = new RecordGrid({
    source: this.#groups,
    columns: this.#columns(),
    newRow: blankRowOf(this.#groups),
    hideableColumns: false,
    isForeign: (group) => group.isManagedByAdmin,
  });

  constructor(inputs: undefined, parent?: AnyController) {
    super(inputs, parent);
    this.grid.events.on("beforeedit", mayShare);
    this.grid.events.on("validateedit", askBeforeRemovingTemplates);
    this.whenEnded(() => this.#reloadOtherLists());
    void this.loadOrClose(this.#groups, UserProfiles, Roles);
  }

  /**
   * One matching role is enough. Without a user the answer is false.
   */
  get isAdminUser(): boolean {
    return adminRoles.some((role) => Account.getUser()?.roles.includes(role));
  }

  /**
   * The order matters: writes under way finish first, then the user decides about what is still
   * unsent, and only after that does the address change. Whoever declines stays in the present
   * view with the entries kept.
   */
  toggleAdminView = async () => {
    await this.underMask(() => this.#groups.savedRecords()); // their writes belong to the present address
    if (!(await this.mayClose())) return;
    await this.loadOrClose(() => {
      this.#switchView();
      return this.#groups.load();
    });
  };

  async removeRow(group: ManageFormGroup): Promise<void> {
    const warning = group.isPublic ? "WARNING: Deleting this group will affect other users.<br><br>" : "";
    const question = `${warning}To proceed, enter the name of the group:`;
    if (await UI.confirmByName(`Delete "${group.name}"?`, question, group.name)) this.#groups.remove(group);
  }

  /**
   * Runs as one action, so that observers don't react between the new flag and the new columns. It
   * loads nothing itself; the caller does so right afterwards.
   */
  @action
  #switchView(): void {
    this.adminViewEnabled = !this.adminViewEnabled;
    this.#groups.reset();
    ManageFormGroup.toggleUrl(this.#storage, this.adminViewEnabled);
    this.grid.setColumns(this.#columns());
  }

  #columns() {
    return formGroupColumns(this.adminViewEnabled, (group) => void this.removeRow(group));
  }

  /** The portal and the embedded pages keep lists of their own. */
  async #reloadOtherLists(): Promise<void> {
    // Waits for the last writes, so that the other lists are read after them. The session may be
    // over by then, and in that case nothing is loaded.
    await this.#groups.savedRecords();
    if (!Account.isLoggedIn()) return;
    const layer = await ZaduVoz.getAppService();
    await Promise.all([FormGroups.load(), layer.getFormGroupService().loadFormGroups(true)]);
  }
}

/** Roles and users say nothing about a group that everybody has. */
function mayShare({ record, field }: CellChange<ManageFormGroup>): boolean {
  // A public group refuses edits of its roles and users; its other fields pass.
  return !record.isPublic || (field !== "userRoleIds" && field !== "userIds");
}

/**
 * The listener has to answer at once, but the user's answer comes later. So the edit is refused
 * here, and after a yes the same value is set on the record directly.
 */
function askBeforeRemovingTemplates(change: CellChange<ManageFormGroup>): boolean {
  const { record, field, value } = change;
  if (field !== "templateIds") return true;
  // A value that isn't an array counts as an empty list, which makes the group apply to all
  // templates.
  const templateIds: string[] = Array.isArray(value) ? value : [];
  // Going from templates a and b to b and c, for example, leaves a as removed and asks about it.
  // Adding c alone removes nothing and passes without a question.
  const removed = templateNames.namesOf(record.templateIds.filter((id) => !templateIds.includes(id)));
  if (!removed.length) return true;

  const question = html`Remove group from ${removed.length > 1 ? "templates" : "template"} "${removed.join(", ")}"?`;
  const consequence = templateIds.length ? "" : "<br>The group will then apply to all templates.";
  void UI.confirmWarning("Confirm removing group", question + consequence).then(
    (agreed) => agreed && record.set({ templateIds }, "edit"),
  );
  change.cancel = true;
  return false;
}
