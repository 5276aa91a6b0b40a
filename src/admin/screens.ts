import type { Template } from "../data/templates/Template";
import type { CreateTenant } from "../data/tenants/CreateTenant";
import type { RawEndpoint } from "../data/tenants/RawEndpoint";
import type { Directory } from "../ui/screens";
import type { RolesInputs } from "./rights/RolesController";

declare module "../ui/screens/directory" {
  interface Screens {
    "vexo-manage-tags": { inputs: undefined; answer: undefined };
    "vexo-manage-users": { inputs: undefined; answer: undefined };
    "vexo-manage-roles": { inputs: RolesInputs; answer: undefined };
    "vexo-tasks": { inputs: undefined; answer: undefined };
    "vexo-service-tenants": { inputs: { createAccount?: object }; answer: undefined };
    "vexo-account-settings": { inputs: undefined; answer: undefined };
    partners: { inputs: undefined; answer: undefined };
    "vexo-manage-form-merge": { inputs: undefined; answer: undefined };
    "vexo-manage-lists": { inputs: undefined; answer: undefined };
    "vexo-insightsaccess": { inputs: undefined; answer: undefined };
    usersettings: { inputs: undefined; answer: undefined };
    "vexo-manage-formgroups": { inputs: undefined; answer: undefined };
    "vexo-manage-watchlist-rules": { inputs: undefined; answer: undefined };
    "vexo-rawsettings": {
      inputs: { entity?: Template; endpoints: readonly RawEndpoint[] };
      answer: undefined;
    };
    /** Answers the invitation once the server has accepted it. `form` is shared with the partner. */
    "vexo-invite-partner": {
      inputs: { form?: { formId?: string }; template?: Template; allowExistingPartner?: boolean };
      answer: CreateTenant;
    };
  }
}

export const adminScreens: Directory = {
  "vexo-manage-users": () => import("./rights/UsersWindow"),
  "vexo-manage-roles": () => import("./rights/RolesWindow"),
  "vexo-tasks": () => import("./workflows/WorkflowsWindow"),
  "vexo-manage-tags": () => import("./tags/TagsWindow"),
};
