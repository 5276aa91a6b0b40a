/*
 * Drives the users' window, and the roles' window opened from it, in a real browser against served
 * lists. The helper that opens the window returns the requests that write, in order and as text,
 * so a test can compare exactly what was sent. Spies take the place of the embedded layer and show
 * what is handed over on closing.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { ZaduVoz } from "../../core/embedding/ZaduVoz";
import { button } from "../../ui/testing/button";
import { drawScreen } from "../../ui/testing/draw";
import { adminScreens } from "../screens";
import { cell, serveLists, typeInto } from "../testing";
import type { UsersController } from "./UsersController";
import UsersWindow from "./UsersWindow";

/**
 * Has both roles and an edit right of her own, so that inherited and own rights meet in one row.
 */
const ann = {
  userId: "5f3a",
  email: "ann@x.example",
  name: "Ånn <b>",
  roles: ["UserAdmin"],
  userRoleIds: ["r1", "r2"],
  edit: "Permit",
};
/**
 * Cy is a Global Admin whose own view level is "Own", which must not narrow what the row shows.
 */
const users = [
  ann,
  { userId: "b", email: "bo@x.example", name: "Bo" },
  { userId: "c", email: "cy@x.example", name: "Cy", roles: ["Admin"], view: "Own" },
];
/**
 * Keyed by request path. The path with incldel adds Di, the one user already marked as deleted.
 */
const lists = {
  "users/": users,
  "users/?incldel=true": [...users, { userId: "d", email: "di@x.example", name: "Di", del: true }],
  "account/role/": [
    { roleId: "r1", name: "Lab", view: "Own", restrictor: { segments: [{ data: [{ k: "a", v: 1 }] }] } },
    { roleId: "r2", name: "Desk", view: "Ownerless", edit: "All" },
  ],
  "tag/": [{ tagId: "t", name: "Late", userRoleIds: [] as string[] }],
};
/**
 * One object plays both services, as their method names don't clash.
 */
const layer = { loadUserProfiles: vi.fn(), setUserRoles: vi.fn() };

beforeEach(async () => {
  await page.viewport(1800, 800);
  // The spies outlive a single test, so calls from the one before would be counted again.
  vi.clearAllMocks();
  const services = { getTenantUserService: () => layer, getUserRoleService: () => layer };
  vi.spyOn(ZaduVoz, "getAppService").mockResolvedValue(services as never);
});

async function open(served = lists) {
  // Served before drawing, since the controller starts loading in its constructor.
  const writes = serveLists(served);
  const { grid } = drawScreen(UsersWindow, undefined, { screens: adminScreens })
    .controller as UsersController;
  // "Desk" is the name of a role shown in a user's row, so it appears only when both users and
  // roles are there.
  await expect.element(page.getByText("Desk")).toBeVisible();
  return { writes, grid };
}

async function openRoles() {
  await button("Manage User Roles").click();
  await expect.element(button("Add Role")).toBeVisible();
}

test("a row shows what the roles give and what is the user's own, and follows a role at once", async () => {
  const { writes } = await open();
  await expect.element(cell(1, "view")).toHaveTextContent("Own & Ownerless");
  // Her own "Permit", labelled "Assigned", wins over the "All" that the role Desk gives.
  expect(cell(1, "edit").element().querySelector(".own-right")?.textContent).toBe("Assigned");
  for (const right of ["view", "delete"]) await expect.element(cell(3, right)).toHaveTextContent("All"); // a Global Admin
  await openRoles();
  await cell(1, "view").click();
  await page.getByRole("option", { name: "Assigned" }).click();
  await button("Add Role").click();
  // Without this wait the first Escape could reach the window instead of the cell's editor.
  await expect.element(page.getByRole("textbox").last()).toHaveFocus();
  await userEvent.keyboard("{Escape}{Escape}"); // the cell, then the window
  // "Assigned" is stored as "Permit". Together with Desk's "Ownerless" that gives "Ownerless", as
  // an owner level outranks "Permit".
  await expect.poll(() => cell(1, "view").element().textContent).toBe("Ownerless");
  expect(writes).toEqual(['PUT account/role/r1 {"view":"Permit"}']);
  // Two, not three: the row that was added and left empty isn't handed over.
  await expect.poll(() => layer.setUserRoles.mock.lastCall?.[0].length).toBe(2);
  await button("Close").click();
  // Only a role was changed, so the users' names needn't be loaded again.
  expect(layer.loadUserProfiles).not.toHaveBeenCalled();
});

test("a deleted role leaves its users without a request for them", async () => {
  // A copy, so that the lists replaced below don't reach other tests.
  const served = { ...lists };
  const { writes } = await open(served);
  await openRoles();
  // Changed after the windows have opened, as if by a colleague: at first only Ann had "r2". The
  // count of 3 users and 1 tag proves that both lists are loaded again before the question.
  served["tag/"] = [{ tagId: "t", name: "Late", userRoleIds: ["r2"] }];
  served["users/"] = users.map((user) => ({ ...user, userRoleIds: ["r2"] }));
  await cell(2, "row-number").click();
  await button("Delete Role").click();
  await expect.element(page.getByText("Currently applied to 3 users and 1 tag.")).toBeVisible();
  await button("Yes").click();
  await expect.element(page.getByText("Desk")).not.toBeInTheDocument();
  // The role's id leaves three users and a tag, yet the deletion of the role is the only request.
  expect(writes).toEqual(["DELETE account/role/r2"]);
});

test("a filter that is only partly valid is refused; an emptied one is sent", async () => {
  const { writes } = await open();
  await openRoles();
  // The users' window beneath has a column of the same name, hence the last button. The filter
  // column is hidden and must be ticked first.
  await button("Name*: menu").last().click();
  await page.getByRole("menuitem", { name: "Columns" }).click();
  await page.getByRole("menuitemcheckbox", { name: "Filter" }).click();
  await userEvent.keyboard("{Escape}{Escape}");
  await cell(1, "restrictor").click();
  const editor = page.getByRole("grid", { name: "Manage User Roles" }).getByRole("textbox");
  await editor.fill("a:1 AND nonsense");
  await userEvent.tab();
  await expect.element(page.getByRole("status").getByText("Invalid filter")).toBeVisible();
  await editor.fill("");
  await userEvent.tab();
  // Comparing the whole list also proves that the refused text was never sent.
  await expect
    .poll(() => writes)
    .toEqual(['PUT account/role/r1 {"restrictor":{"segments":[],"isValid":false}}']);
});

test("the fill handle copies rights and user roles, never admin roles or names; a paste is checked", async () => {
  const { writes, grid } = await open();
  const columns = grid.columns.shown;
  const [first, second, third] = grid.rows.records;
  // Fires the grid's event directly instead of dragging. All shown columns are passed, so it's the
  // controller that has to leave out names and admin roles.
  grid.events.fire(
    "beforeselectionextend",
    { records: [first], columns },
    { records: [first, second], columns },
  );
  expect([second.roles, second.name, second.edit, second.userRoleIds]).toEqual([
    [],
    "Bo",
    "Permit",
    ["r1", "r2"],
  ]);
  // A shared array would let a change to one user's roles show up in the other's.
  expect(second.userRoleIds).not.toBe(first.userRoleIds);

  // The paste starts at Cy's email and runs to the right. "Boss" lands in the title, "Lab" becomes
  // the id "r1" and "All" lands in create, while "Everything" is no level of any right.
  grid.selection.selectCell?.(third, columns[1]);
  grid.clipboard.putCellData("no address\t\tBoss\tKing\tLab\tEverything\tAll");
  await expect
    .poll(() => writes[1])
    .toMatch(/{"userId":"c","title":"Boss","userRoleIds":\["r1"\],"create":"All",/);
  // One request for Bo's fill and one for Cy's paste, however many cells each changed.
  expect(writes).toHaveLength(2);
});

test("users go for good, but are only marked while deleted ones are listed", async () => {
  const { writes } = await open();
  const forGood = page.getByText("This can't be undone.");
  const remove = async (row: number, isForGood: boolean) => {
    await cell(row, "row-number").click();
    await button("Delete User").click();
    await expect.element(button("Yes")).toBeVisible();
    // The warning must appear once when a user is erased and not at all when one is only marked.
    expect(forGood.elements()).toHaveLength(Number(isForGood));
    await button("Yes").click();
  };
  await remove(2, true);
  await page.getByLabelText("Show Deleted Users").click();
  await button("Recover User").click();
  await button("Yes").click();
  await remove(3, false);
  await button("Close").click();
  // Closing waits for the marking to finish, and the changes made here then call for fresh names.
  await expect.poll(() => layer.loadUserProfiles).toHaveBeenCalledWith(true);
  expect(writes).toEqual([
    "DELETE users/b",
    'PUT users/d {"userId":"d","del":false}',
    'PUT users/c {"userId":"c","del":true}',
  ]);
});

test("a search finds accented names and longer parts of ids; a new user waits for address and name", async () => {
  const { writes, grid } = await open();
  const found = (term: string) => {
    grid.search(term);
    return grid.rows.records.length;
  };
  // Ann is found without regard to case. Two characters of an id aren't enough, three are. The
  // last term stays in force, so the grid still lists Ann alone and the user added next is in row
  // 2.
  expect(["ÅNN", "5f", "5f3"].map(found)).toEqual([1, 0, 1]);
  await button("Add User").click();
  await typeInto(2, "email", "new@x.example");
  // With an address but no name, the new user is held back.
  expect(writes).toEqual([]);
  await typeInto(2, "name", "New");
  await expect.poll(() => writes).toEqual([expect.stringMatching(/^POST users\//)]);
});
