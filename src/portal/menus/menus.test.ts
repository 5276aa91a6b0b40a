import { expect, test, vi } from "vitest";
import { Account } from "../../core/session/Account";
import { CurrentUser } from "../../core/session/CurrentUser";
import { Lists } from "../../data/lists/Lists";
import { isItem, type MenuEntry } from "../../ui/menus/MenuEntry";
import { visibleEntries } from "../../ui/menus/visibleEntries";
import { ViewController } from "../../ui/screens";
import { setDirectory } from "../../ui/screens/directory";
import { toolsMenu } from "./toolsMenu";
import { userMenu } from "./userMenu";

// The proxy answers true to an "in" check for whatever alias is asked, so no screen has to be
// registered here.
setDirectory(new Proxy({}, { has: () => true }));
const isLoggedIn = vi.spyOn(Account, "isLoggedIn").mockReturnValue(true);

/**
 * The state is spread last, so a test can override the two enabled features as well as add to
 * them.
 */
function portalOf(user: ConstructorParameters<typeof CurrentUser>[0], state = {}) {
  return new (class extends ViewController {
    override readonly model = {
      currentUser: new CurrentUser(user),
      enableTaskManagement: true,
      enableTemplates: true,
      ...state,
    };
    importData() {}
    toggleEditMode() {}
    openManageSettings() {}
  })(undefined);
}

/**
 * Separators are dropped by isItem, so the expected lists hold item texts only.
 */
const texts = (entries: MenuEntry[], ...keys: string[]) =>
  visibleEntries(entries, keys)
    .filter(isItem)
    .map(({ text }) => text);

// The ImportAdmin row expects nothing, because its one entry needs a desktop.
test.each([
  ["TaskAdmin", true, ["Manage Task Types", "Manage Task Statuses"]],
  ["TemplateDesign", true, ["Hide Templates", "Manage Relationships"]],
  ["WorkflowAdmin", false, ["Manage Tags", "Manage Workflows"]],
  ["ImportAdmin", false, []],
  [
    "Admin",
    false,
    [
      "Account Settings",
      "Manage Users",
      "Manage Partners",
      "Manage Tags",
      "Manage Workflows",
      "Manage Insights",
      "Raw Settings",
    ],
  ],
])("the tools of %s (desktop: %s) after a capital A", (role, isDesktop, expected) => {
  const entries = toolsMenu(portalOf({ roles: [role] }, { editMode: true }), isDesktop);
  expect(texts(entries, "A")).toEqual(expected);
  expect(texts(entries)).not.toContain("Raw Settings");
});

test("the user's menu offers what the user can use", () => {
  // One company among the tenants leaves nothing to switch to, while one among the partners is
  // enough.
  const company = { tenantId: "t", name: "" };
  expect(texts(userMenu(portalOf({ tenants: [company] })))).toEqual([
    "My Settings",
    "Group Settings",
    "About",
    "Refresh Application",
    "Sign Out",
  ]);
  Lists.loadData([{ id: "l", visibleToAll: true }]);
  expect(texts(userMenu(portalOf({ partners: [company] })))).toEqual(
    expect.arrayContaining(["Switch Account", "View Lists"]),
  );
  expect(texts(userMenu(portalOf({}, { userCanEditLists: true })))).not.toContain("View Lists");
  // The changed answer stays in force, so signed-in checks have to come before this line.
  isLoggedIn.mockReturnValue(false);
  expect(texts(userMenu(portalOf({})))).toEqual(["About", "Sign In"]);
});
