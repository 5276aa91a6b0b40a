/*
 * Edits users, roles, tags and workflows in their administration windows and checks that the
 * changes are kept, even where an answer is lost or refused. The tests share one server and one
 * signed-in page, so what one of them changes stays for the next. Those followed by another close
 * their windows at the end, because the next one opens its own. The helpers find a cell by its
 * row's name and its column, then work it with clicks and keys.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { expectAccessible } from "./accessibility.ts";
import { openVexo, signIn, type Vexo } from "./openVexo.ts";
import { administrate, answerTo, press, saved } from "./steps.ts";

let vexo: Vexo;
let page: Page;

beforeAll(async () => {
  vexo = await openVexo();
  page = await signIn(await vexo.newDevice({ width: 1600, height: 800 }));
});
afterAll(() => vexo.end());

/**
 * Windows can lie on top of each other, and the last dialog is taken as the upper one. The locator
 * is looked up anew at each use, so it also finds a row that was drawn again.
 */
const cell = (row: string, column: string) =>
  page.getByRole("dialog").last().getByRole("row", { name: row }).locator(`[data-column=${column}]`);

async function type(row: string, column: string, text: string, key = "Enter") {
  // The click has to come first, since the keyboard writes to whatever has the focus. Selecting
  // all lets the text replace the old value instead of adding to it.
  await cell(row, column).click();
  await page.keyboard.press("ControlOrMeta+a");
  await page.keyboard.type(text);
  await page.keyboard.press(key);
}

/** Types into the cell that a new row opens. */
async function typeNew(text: string) {
  await page.locator(".edited input:focus").fill(text);
  await page.keyboard.press("Enter");
}

async function toggle(row: string, column: string, ...options: string[]) {
  await cell(row, column).click();
  // Without the exact match, "Inspector" would also find a longer name such as "Freelance
  // Inspector".
  for (const name of options) await page.getByRole("option", { name, exact: true }).click();
  await page.getByRole("dialog").last().getByRole("heading").first().click();
}

test("a new role shows in its user's row at once, and decides which documents the user finds", async () => {
  await administrate(page, "Manage Users");
  await press(page, "Manage User Roles");
  await press(page, "Add Role");
  await typeNew("Auditor");
  const role = page.getByRole("row").filter({ has: page.getByText("Auditor", { exact: true }) });
  await role.locator("[data-column=view]").click();
  await page.getByRole("option", { name: "Ownerless" }).click();
  await saved(page);
  await expectAccessible(page);
  await press(page, "Close");

  await toggle("Minh Tran", "userRoleIds", "Inspector", "Auditor");
  await expect.poll(() => cell("Minh Tran", "view").textContent()).toBe("Ownerless");
  await saved(page);
  await expectAccessible(page);
  await press(page, "Close");

  const inspector = await signIn(await vexo.newDevice(), "inspector@vexo.example");
  // The wait is set up before the click, or a quick answer could pass unnoticed.
  const [answer] = await Promise.all([
    inspector.waitForResponse(/api\/form\/\?/),
    inspector.getByRole("button", { name: "Load Latest" }).click(),
  ]);
  expect((await answerTo(inspector, answer)).total).toBe(0); // every example has an owner
});

test("a tag whose first answer was lost is there once", async () => {
  await administrate(page, "Manage Tags");
  await vexo.order({ method: "POST", path: "tag", drop: "answer" });
  await press(page, "Add Tag");
  await typeNew("Late <b>");
  await type("Late <b>", "bgColor", "#FFFF00");
  await saved(page);
  await page.reload();
  await administrate(page, "Manage Tags");
  // A locator that matches two elements throws here, so a tag that was stored twice would fail the
  // test as surely as a missing one.
  await expect.poll(() => cell("Late <b>", "bgColor").textContent()).toBe("#FFFF00");
  await expectAccessible(page);
  await press(page, "Close");
});

test("a change that met a restarting server is sent as soon as it answers again, and closing asks before", async () => {
  await administrate(page, "Manage Tags");
  await vexo.order({ method: "PUT", path: "tag/*", status: 503 });
  await type("Urgent", "group", "Time");
  await expect.poll(() => page.locator(".grid-cell.dirty").count()).toBe(1);
  await press(page, "Close");
  // Refusing keeps the window open with the unsent change in it, which the next edit then carries
  // along.
  await press(page, "No");
  await type("In Review", "group", "Time"); // any answer will do
  await saved(page);
  await page.reload();
  await administrate(page, "Manage Tags");
  await expect.poll(() => cell("Urgent", "group").textContent()).toBe("Time");
  await press(page, "Close");
});

test("a workflow's mistyped filter is refused, and the right one is there when the window opens again", async () => {
  await administrate(page, "Manage Workflows");
  await type("Final Inspection", "restrictor", "a:1 AND nonsense", "Tab");
  await page.getByText("Invalid filter").first().waitFor();
  await page.keyboard.press("Escape");
  await expect.poll(() => cell("Final Inspection", "restrictor").textContent()).toBe("");
  await type("Final Inspection", "restrictor", "order:1 AND lot>2", "Tab");
  await saved(page);
  await press(page, "Close");
  await administrate(page, "Manage Workflows");
  await expect.poll(() => cell("Final Inspection", "restrictor").textContent()).toBe("order:1 AND lot>2");
  await expectAccessible(page);
});
