/*
 * Lists the administrators' screens twice under the same names: for the compiler, with what each
 * takes and returns, and at run time, with how each is loaded. The imports here are types only and
 * vanish when compiled, so listing a screen doesn't load its code. That happens when its loader is
 * called.
 */
import type { Template } from "../data/templates/Template";
import type { CreateTenant } from "../data/tenants/CreateTenant";
import type { Directory } from "../ui/screens";
import type { DetailsInputs } from "./partners/Details";
import type { InviteInputs } from "./partners/InviteController";
import type { RawInputs } from "./raw/RawController";
import type { FilesInputs } from "./reports/FilesController";
import type { RolesInputs } from "./rights/RolesController";
import type { CreateTenantInputs } from "./service/CreateTenant";
import type { TenantsInputs } from "./service/TenantsController";
import type { WizardInputs } from "./wizard/CreateController";

/**
 * Merges these entries into the Screens interface of the directory module and produces no code.
 * The path must lead to that very module, or the entries won't join the ones declared there.
 */
declare module "../ui/screens/directory" {
  // The inputs are what a caller has to pass on opening, as the users' window does with its
  // userStore for "vexo-manage-roles". The answer is what the screen gives back. Either is
  // undefined where there is nothing to pass or return.
  interface Screens {
    "vexo-manage-tags": { inputs: undefined; answer: undefined };
    "vexo-manage-users": { inputs: undefined; answer: undefined };
    "vexo-manage-roles": { inputs: RolesInputs; answer: undefined };
    "vexo-tasks": { inputs: undefined; answer: undefined };
    "vexo-service-tenants": { inputs: TenantsInputs; answer: undefined };
    "vexo-account-settings": { inputs: undefined; answer: undefined };
    /**
     * Written without the prefix that most names have, like "usersettings" below. The same
     * spelling is needed in the list of loaders.
     */
    partners: { inputs: undefined; answer: undefined };
    "vexo-manage-form-merge": { inputs: undefined; answer: undefined };
    "vexo-manage-form-merge-templates": { inputs: { templates: readonly Template[] }; answer: Template };
    "vexo-manage-lists": { inputs: undefined; answer: undefined };
    "vexo-list-history": { inputs: { listId: string }; answer: undefined };
    "vexo-insightsaccess": { inputs: undefined; answer: undefined };
    "vexo-insightsfile": { inputs: FilesInputs; answer: undefined };
    usersettings: { inputs: undefined; answer: undefined };
    "vexo-manage-formgroups": { inputs: undefined; answer: undefined };
    "vexo-manage-watchlist-rules": { inputs: undefined; answer: undefined };
    "vexo-rawsettings": { inputs: RawInputs; answer: undefined };
    /** Returns the invitation once the server has accepted it. */
    "vexo-invite-partner": { inputs: InviteInputs; answer: CreateTenant };
    "vexo-template-sharing": { inputs: Pick<InviteInputs, "template">; answer: CreateTenant };
    "vexo-partner-details": { inputs: DetailsInputs; answer: undefined };
    "vexo-create-tenant": { inputs: WizardInputs; answer: undefined };
    /** Returns the new account as the server lists it. */
    "vexo-service-create-tenant": { inputs: CreateTenantInputs; answer: Record<string, unknown> };
  }
}

/**
 * Each entry is a function, so its import starts only when called, and calling it again yields the
 * module already loaded. A new screen needs an entry both here and in the interface above.
 * "satisfies" checks the shape against Directory but keeps the exact names in the type, which a
 * plain annotation could widen.
 */
export const adminScreens = {
  "vexo-account-settings": () => import("./account/AccountWindow"),
  partners: () => import("./partners/Partners"),
  "vexo-partner-details": () => import("./partners/Details"),
  "vexo-invite-partner": () => import("./partners/Invite"),
  "vexo-template-sharing": () => import("./partners/TemplateSharing"),
  "vexo-create-tenant": () => import("./wizard/Create"),
  "vexo-service-tenants": () => import("./service/Tenants"),
  "vexo-service-create-tenant": () => import("./service/CreateTenant"),
  "vexo-manage-users": () => import("./rights/UsersWindow"),
  "vexo-manage-roles": () => import("./rights/RolesWindow"),
  "vexo-tasks": () => import("./workflows/WorkflowsWindow"),
  "vexo-manage-form-merge": () => import("./relationships/RelationshipsWindow"),
  "vexo-manage-form-merge-templates": () => import("./relationships/TemplatePicker"),
  "vexo-manage-lists": () => import("./lists/ManageLists"),
  "vexo-list-history": () => import("./lists/ListHistory"),
  usersettings: () => import("./user/UserWindow"),
  "vexo-manage-formgroups": () => import("./formGroups/FormGroupsWindow"),
  "vexo-manage-watchlist-rules": () => import("./watchlist/WatchlistRulesWindow"),
  "vexo-rawsettings": () => import("./raw/RawWindow"),
  "vexo-insightsaccess": () => import("./reports/AccessWindow"),
  "vexo-insightsfile": () => import("./reports/FilesWindow"),
  "vexo-manage-tags": () => import("./tags/TagsWindow"),
} satisfies Directory;
