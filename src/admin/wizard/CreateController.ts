/*
 * Leads through the wizard's three steps and checks, before each move, what the next step relies
 * on. Entries gather in the model, which the details form and the users grid edit; sharing folds
 * them into one record and hands it to the caller. A template passed in skips the templates step
 * in both directions. The batch import is a separate path from the first step: it validates pasted
 * rows and asks for confirmation, without using the details entered here.
 */
import { action, actionBound } from "mobx";
import { ensureStoresLoaded } from "../../base/records/ensureStoresLoaded";
import { html } from "../../base/text/html";
import { readTabSeparated } from "../../base/text/readTabSeparated";
import { Account } from "../../core/session/Account";
import { ResourceService } from "../../data/resources/ResourceService";
import { Roles } from "../../data/roles/Roles";
import type { Template } from "../../data/templates/Template";
import { Templates } from "../../data/templates/Templates";
import type { CreateTenant } from "../../data/tenants/CreateTenant";
import { FieldForm } from "../../ui/fields/FieldForm";
import { EditController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { CreateModel, type Step, type WizardSettings } from "./CreateModel";
import { isOffered } from "./choices";
import { Tenant } from "./Tenant";
import { usersGrid } from "./usersGrid";

export interface WizardInputs extends WizardSettings {
  /** The user has pressed "Share". The wizard sends nothing itself, and keeps its entries. */
  send(tenant: CreateTenant): unknown;
}

/** Gathers an organization's details, its templates and its first users, in three steps. */
export class CreateController extends EditController<WizardInputs> {
  override readonly model = new CreateModel(this.inputs);
  readonly details = new FieldForm();
  /**
   * Built from the model, so it has to come after it.
   */
  readonly users = usersGrid(this.model);

  get batchImportVisible(): boolean {
    return this.model.activeTabName === "general" && Boolean(Account.getUser()?.serviceLevel);
  }

  /** For the window around the wizard. */
  override hasUnsaved(): boolean {
    // Both calls come before the check, so that a value still being edited can count as a change.
    this.details.flush();
    this.users.editing.complete();
    const { tenant, users } = this.model;
    return [tenant, ...users.records].some((record) => record.isChanged);
  }

  /**
   * An arrow function, like the other handlers, because the buttons receive it without its object.
   */
  next = async () => {
    const { model } = this;
    if (model.activeTabName === "templates") return this.#showUsers();
    // Reached only from the details step, as the templates step has returned above. A warning
    // stops the move even if all fields are valid.
    if (!this.details.validate() || model.warningMessage) return;
    await this.underMask(ResourceService.fetchNews);
    if (this.inputs.template) return this.#takePassedTemplate(this.inputs.template);
    // Asked only after the wait above, so it judges the templates as they are by then. Locked
    // templates go on even if none is offered.
    if (!model.availableTemplates.length && !model.lockTemplates)
      return UI.ghostMsg(html`No templates found for partner category "${model.category}".`);
    // The user may have gone back and changed the category since selecting.
    model.dropUnofferedTemplates();
    this.#show("templates");
  };

  back = () =>
    this.#show(this.model.activeTabName === "users" && !this.inputs.template ? "templates" : "general");

  @actionBound
  selectTemplates(templateIds: readonly string[]): void {
    this.model.templateIds = templateIds;
  }

  share = () => {
    if (!this.users.editing.completeFirst()) return;
    // Empty rows aren't among the sent users, so they can't block sharing. With no users at all
    // the check passes and the record goes out without any.
    if (this.model.sentUsers.every((user) => user.isValid)) this.inputs.send(this.model.finish());
    else UI.ghostMsg("Incomplete user information.");
  };

  batchImportFromClipboard = async () => {
    // The import settings read the roles directly, so they must be loaded before anything is
    // validated.
    if (!(await this.#loadRoles())) return;
    const { button, text } = await UI.messageBox({
      title: "Batch Import Partners",
      message: "Please paste below.<br>Supports pasting from Excel and CSV.<br><br>",
      buttons: { cancel: "Cancel", ok: "OK" },
      input: "",
      multiline: true,
      width: 640,
    });
    // Cancelling, or confirming with an empty box, ends the import without a message.
    if (button === "ok" && text) await this.importPartnerData(text);
  };

  async importPartnerData(table: string): Promise<void> {
    const validate = () => Tenant.validateTenantList(this.#importSettings(table));
    const { isSuccess, errorMsg, validatedTenants } = await this.underMask(validate, "Sending invites ...");
    if (!isSuccess) return UI.alert("Excel Import Error", errorMsg);
    const question = "Are you sure you want to proceed with sending the invites ?";
    if (!(await UI.confirm("Records Validated", question))) return;
    // The invitations are made while these options are put together, so they precede the box. Its
    // button only closes the list of results.
    await UI.messageBox({
      title: "Tenant Invitations",
      message: "Here are the URL details for the imported Tenants <br><br>",
      buttons: { ok: "OK" },
      input: Tenant.sendImportInvitations(validatedTenants).join("\n\n"),
      multiline: true,
      width: 800,
    });
  }

  #importSettings(table: string) {
    // The defaults apply from left to right: without allTenants the names are checked against
    // existingTenants, and without either against an empty list.
    const { requireComplete, existingTenants = [], allTenants = existingTenants } = this.inputs;
    return {
      values: readTabSeparated(table),
      requireComplete,
      lockTemplates: this.model.lockTemplates,
      lockUsers: this.model.lockUsers,
      tenantData: allTenants,
      templateData: Templates.records,
      roleData: Roles.records.filter((role) => !role.isNew),
      originTenantId: Account.getUser()?.tenantId,
    };
  }

  async #takePassedTemplate(template: Template): Promise<void> {
    const { category } = this.model;
    if (!template.templateId || !isOffered(template, category))
      return UI.ghostMsg(html`Template is not configured for partner category "${category}".`);
    // The selection comes before the users step, because the roles on offer there depend on the
    // selected templates.
    this.selectTemplates([template.templateId]);
    await this.#showUsers();
  }

  async #showUsers(): Promise<void> {
    if (!(await this.#loadRoles())) return;
    // Only after the roles are loaded: with none known, each role would count as unavailable and
    // be taken from its user. If loading fails, the wizard stays on its step.
    this.model.dropUnavailableRoles();
    this.#show("users");
  }

  #loadRoles(): Promise<boolean> {
    return this.attempt(() => ensureStoresLoaded(Roles));
  }

  @action
  #show(step: Step): void {
    this.model.activeTabName = step;
  }
}
