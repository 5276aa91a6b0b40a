import { action, computed, observable, observableRef } from "mobx";
import { Collection } from "../../base/records/Collection";
import { Roles } from "../../data/roles/Roles";
import type { Template } from "../../data/templates/Template";
import { Templates } from "../../data/templates/Templates";
import { CreateTenant } from "../../data/tenants/CreateTenant";
import { CreateTenantUser } from "../../data/tenants/CreateTenantUser";
import { type Named, Names } from "../../ui/grid/columns/Names";
import { templateNames } from "../names";
import { isOffered, rolesFor, splitRoles } from "./choices";
import type { TenantData } from "./invitationLink";
import type { ExistingTenant } from "./Tenant";

export interface WizardSettings {
  /** The one template to offer: the templates step is skipped. */
  template?: Template;
  /** An organization that exists already may be chosen, unless this is false. */
  allowExistingTenant?: boolean;
  existingTenants?: readonly ExistingTenant[];
  /** What the batch import checks names against, where that is more than the name field offers. */
  allTenants?: readonly ExistingTenant[];
  lockTemplates?: boolean;
  lockUsers?: boolean;
  /** Address and tier are required. */
  requireComplete?: boolean;
  /** Fills the wizard, and locks its templates and users. */
  tenantData?: TenantData;
}

export type Step = "general" | "templates" | "users";

/** What has been entered of an organization, and what follows from it. */
export class CreateModel {
  readonly tenant: CreateTenant;
  readonly users = new Collection(CreateTenantUser);
  readonly availableRoles = new Names(() =>
    rolesFor(
      this.templateIds,
      Roles.records.filter((role) => !role.isNew),
    ),
  );
  readonly lockTemplates: boolean;
  readonly lockUsers: boolean;
  @observable accessor activeTabName: Step = "general";
  @observableRef accessor templateIds: readonly string[];

  constructor(readonly settings: WizardSettings) {
    const { tenantData, lockTemplates = false, lockUsers = false } = settings;
    const { users = [], originTemplateIds = [], ...details } = tenantData ?? {};
    this.tenant = new CreateTenant(details);
    this.templateIds = originTemplateIds;
    this.lockTemplates = lockTemplates || Boolean(tenantData);
    this.lockUsers = lockUsers || Boolean(tenantData);
    for (const { email, name, roles, originTemplatesRoleIds = [] } of users)
      this.users.add(new CreateTenantUser({ email, name, roles: [...roles, ...originTemplatesRoleIds] }));
  }

  /** The organization that was picked from the list: the name holds its id then. */
  @computed get existing(): ExistingTenant | undefined {
    const name = this.tenant.name?.trim();
    return name ? this.settings.existingTenants?.find(({ clientId }) => clientId === name) : undefined;
  }

  get warningMessage(): string | undefined {
    const { existing, settings } = this;
    if (!existing) return undefined;
    if (settings.allowExistingTenant === false && !existing.isAwaited) return "Partner exists already.";
    return settings.template && existing.disabled ? "This partner's account has been closed." : undefined;
  }

  get btnNextDisabled(): boolean {
    const lacksTemplates =
      this.activeTabName === "templates" && !this.lockTemplates && !this.templateIds.length;
    return Boolean(this.warningMessage) || lacksTemplates;
  }

  /** What templates must be shared with. */
  get category(): string | undefined {
    return (this.existing ?? this.tenant).category;
  }

  @computed get availableTemplates(): Named[] {
    const offered = Templates.records.filter((template) => isOffered(template, this.category));
    return inOrder(offered.flatMap(({ templateId }) => templateId ?? []));
  }

  get selectedTemplates(): Named[] {
    return inOrder(this.templateIds);
  }

  /** Once somebody works for an organization, only its own administrators add users. */
  get mayInvite(): boolean {
    return !this.existing || this.existing.isAwaited === true;
  }

  get sentUsers(): readonly CreateTenantUser[] {
    return !this.mayInvite ? [] : this.users.records.filter((user) => !user.isEmpty);
  }

  /** After a change of the category, templates that aren't offered any more would be refused. */
  @action
  dropUnofferedTemplates(): void {
    const offered = new Set(this.availableTemplates.map(({ value }) => value));
    if (!this.lockTemplates) this.templateIds = this.templateIds.filter((id) => offered.has(id));
  }

  @action
  dropUnavailableRoles(): void {
    if (this.lockUsers) return;
    for (const user of this.users.records)
      user.set({ roles: user.roles.filter((id) => this.availableRoles.nameOf(id) !== undefined) });
    this.dropEmptyUsers();
  }

  /** The grid has an empty row of its own. */
  dropEmptyUsers(): void {
    this.users.remove(this.users.records.filter((user) => user.isEmpty));
  }

  /** Writes all steps into the record. */
  finish(): CreateTenant {
    this.tenant.set({
      existingTenantId: this.existing?.clientId,
      existingTenantName: this.existing?.name,
      users: this.sentUsers.map(({ email = "", name = "", roles }) => ({
        email,
        name,
        ...splitRoles(roles),
      })),
      originTemplateIds: this.selectedTemplates.map(({ value }) => value),
    });
    return this.tenant;
  }
}

/** By their names. A template that isn't known here goes by its id. */
function inOrder(templateIds: readonly string[]): Named[] {
  const named = templateIds.map((value) => ({ value, name: templateNames.nameOf(value) ?? value }));
  return named.sort((a, b) => a.name.localeCompare(b.name));
}
