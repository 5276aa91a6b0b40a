/*
 * Builds the administration menu from the current user's roles, the enabled features and the kind
 * of device. Entries that are not offered stay in the array with hidden set, so its length and
 * order are the same for everyone. Most entries open a window through windowEntries, while the
 * task and category settings go through the host's own settings method.
 */
import { Account } from "../../core/session/Account";
import type { SettingsMenuKey } from "../../tasks/screens";
import { isMobile } from "../../ui/fields/device";
import type { Icon } from "../../ui/icons";
import type { MenuEntry, MenuItem } from "../../ui/menus/MenuEntry";
import type { AnyController } from "../../ui/screens";
import { windowEntries } from "./windowEntries";

export interface ToolsHost extends AnyController {
  importData(): unknown;
  toggleEditMode(): void;
  openManageSettings(item: SettingsMenuKey): unknown;
}

/** The administration's windows, each for those who may use it. Some need more room than a phone or tablet has. */
export function toolsMenu(portal: ToolsHost, isDesktop = !isMobile): MenuEntry[] {
  // Without a user, the defaults give no roles and level 0, so the entries that depend on them are
  // hidden.
  const { roles = [], serviceLevel = 0 } = portal.inherited("currentUser") ?? {};
  const isAdmin = roles.includes("Admin");
  // Admin passes each of these role checks, so a check for a single role never has to name it too.
  const has = (role: string) => isAdmin || roles.includes(role);
  const designs = has("TemplateDesign") && isDesktop;
  const plansTasks = has("TaskAdmin") && portal.inherited("enableTaskManagement");
  const opens = windowEntries(portal);
  // Unlike opens, this adds the desktop condition itself. A TaskAdmin on a phone therefore gets
  // neither task entry, though plansTasks may hold.
  const setting = (text: string, glyph: Icon, item: SettingsMenuKey, isOffered: unknown): MenuItem => ({
    text,
    glyph,
    hidden: !isOffered || !isDesktop,
    run: () => portal.openManageSettings(item),
  });

  return [
    {
      text: "Import Data",
      glyph: "upload",
      hidden: !has("ImportAdmin") || !isDesktop,
      run: () => portal.importData(),
    },
    "-",
    opens("Account Settings", "building", "vexo-account-settings", isAdmin),
    opens("Manage Users", "users", "vexo-manage-users", has("UserAdmin")),
    opens("Manage Partners", "user-plus", "partners", has("PartnerAdmin")),
    "-",
    {
      text: portal.inherited("editMode") ? "Hide Templates" : "Manage Templates",
      glyph: "file-code",
      hidden: !designs || !portal.inherited("enableTemplates"),
      // The entry's text was chosen when the menu was built, so the menu must be built again after
      // this to show the other one.
      run: () => portal.toggleEditMode(),
    },
    opens("Manage Relationships", "code-merge", "vexo-manage-form-merge", designs),
    opens(
      "Manage Lists",
      "bars-staggered",
      "vexo-manage-lists",
      isDesktop && portal.inherited("userCanEditLists"),
    ),
    opens("Manage Tags", "tags", "vexo-manage-tags", has("WorkflowAdmin")),
    setting("Manage Task Types", "calendar-check", "TASK_TYPES_SETTINGS", plansTasks),
    setting("Manage Task Statuses", "list-check", "TASK_STATUSES_SETTINGS", plansTasks),
    setting("Manage Categories", "briefcase", "BUSINESS_CATEGORIES_SETTINGS", isAdmin),
    opens("Manage Workflows", "diagram-project", "vexo-tasks", has("WorkflowAdmin")),
    opens("Manage Insights", "chart-line", "vexo-insightsaccess", has("InsightsAdmin")),
    "-",
    {
      text: "Service Accounts",
      glyph: "globe",
      hidden: serviceLevel <= 0,
      run: () => portal.open("vexo-service-tenants", {}),
    },
    {
      text: "Raw Settings",
      glyph: "skull-crossbones",
      revealedBy: "A",
      hidden: !isAdmin || !Account.isLoggedIn(),
      // The endpoint table is imported when the entry is run, so building the menu does not load
      // it.
      run: async () => {
        const { accountEndpoints } = await import("./accountEndpoints");
        await portal.open("vexo-rawsettings", { endpoints: accountEndpoints });
      },
    },
  ];
}
