/*
 * Changes settings in the windows of the user menu, the administration menu and the document list,
 * and checks that they count at once or are there when the window is opened again. The tests share
 * one signed-in page and run in order, so each has to close its windows for the next. Several also
 * run the accessibility check while a window is open.
 */
import type { Page } from "playwright-core";
import sharp from "sharp";
import { afterAll, beforeAll, expect, test } from "vitest";
import { expectAccessible } from "./accessibility.ts";
import { openVexo, signIn, type Vexo } from "./openVexo.ts";
import { answerTo, pick, press, saved } from "./steps.ts";

let vexo: Vexo;
let page: Page;

beforeAll(async () => {
  vexo = await openVexo();
  page = await signIn(await vexo.newDevice());
  page.setDefaultTimeout(15_000);
});
afterAll(() => vexo.end());

const choose = (name: string) => page.getByRole("menuitem", { name }).click();

async function open(entry: string) {
  await press(page, /User menu/);
  await choose(entry);
}

/**
 * Selects what the focused field holds, so the text replaces it. The key then ends the entry:
 * Enter confirms it, Tab leaves the field.
 */
async function type(text: string, key: string) {
  await page.keyboard.press("ControlOrMeta+a");
  await page.keyboard.type(text);
  await page.keyboard.press(key);
}

test("a new group is offered for documents as soon as its window is closed", async () => {
  await open("Group Settings");
  await page.getByText("Input name").click();
  // The accents and the tag have to come back unchanged: the name is looked for as visible text
  // later, which fails if `<b>` is taken for markup.
  await type("Été <b>", "Enter");
  await saved(page);
  await expectAccessible(page);
  await press(page, "Close");
  await press(page, "Load Latest");
  await page.getByRole("button", { name: "Document menu" }).first().click();
  await choose("Groups");
  await page.getByRole("dialog").getByText("Été <b>").waitFor();
  await press(page, "Close");
});

test("a watchlist rule takes a filter on its template's fields only", async () => {
  await open("Watchlist Settings");
  await page.getByText("Select template").click();
  await pick(page, "Final Inspection");
  await page.getByText("Input filter (optional)").first().click();
  // The template has no field called Nonsense, so this filter is refused, while `lot>5` is
  // accepted. When the window is opened again the rule shows the field's label, Lot, in place of
  // the key.
  await type("Nonsense>5", "Tab");
  await page.getByText("Invalid filter").first().waitFor();
  await type("lot>5", "Tab");
  await saved(page);
  await press(page, "Close");
  await open("Watchlist Settings");
  await page.getByText(/^Lot.*>5$/).waitFor();
  await expectAccessible(page);
  await press(page, "Delete rule");
  await press(page, "Yes");
  // With the rule deleted, one empty filter input remains for the next rule.
  await expect.poll(() => page.getByText("Input filter (optional)").count()).toBe(1);
  await press(page, "Close");
});

test("a template's raw settings count on this device at once", async () => {
  await press(page, "Administration");
  await choose("Manage Templates");
  await page.getByRole("toolbar", { name: "Templates" }).getByLabel("Search").fill("Final Inspection");
  await page.keyboard.press("Enter");
  await page.getByRole("row", { name: "Final Inspection" }).getByLabel("Template menu").click();
  await page.getByRole("menuitem", { name: "Copy" }).waitFor();
  // The keys go to the open menu, so the test waits for one of its entries first.
  await page.keyboard.press("Shift+A");
  await choose("Raw Settings");
  await page.getByPlaceholder("Select...").click();
  await pick(page, "Chat Settings");
  await page.getByLabel("JSON", { exact: true }).fill('{ "isDisabled": true }');
  // The wait begins before Save is pressed, as the answer might otherwise have come and gone
  // unnoticed.
  const synced = page.waitForResponse(/api\/template\/[0-9a-f]{24}\?/);
  await press(page, "Save");
  expect((await answerTo(page, await synced)).chatSettings).toEqual({ isDisabled: true });
  await expectAccessible(page);
  await press(page, "Close");
  await page.getByRole("tab", { name: "Portal" }).click();
});

test("name, photo and number format count without a new sign-in; a failed photo keeps the window", async () => {
  const otherTab = await page.context().newPage();
  await otherTab.goto("/");
  // The other tab has to be fully loaded before the name changes. Otherwise it might simply load
  // the new initials, and prove nothing about an update in a tab already open.
  await otherTab.locator("[data-initials]:not([data-initials=''])").waitFor();
  await open("My Settings");
  const red = sharp({ create: { width: 300, height: 200, channels: 3, background: "red" } });
  const file = { name: "me.png", mimeType: "image/png", buffer: await red.png().toBuffer() };
  await page.getByRole("dialog").locator("input[type=file]").setInputFiles(file);
  await page.getByRole("img", { name: "Picture" }).waitFor();
  await page.getByLabel("Name").fill("Åse Berg");
  await page.getByRole("combobox", { name: "Number Format" }).click();
  await pick(page, "0.000,00");
  await expectAccessible(page);
  // Fails the photo's upload once. The first Save therefore reports the missing connection and
  // leaves the window open, and the second Save goes through.
  await page.route("**/settings/photo", (route) => route.abort(), { times: 1 });
  await press(page, "Save");
  await page.getByText("No internet connection").waitFor();
  await press(page, "Save");
  for (const tab of [page, otherTab]) await tab.locator("[data-initials=ÅB]").waitFor();
  await otherTab.close();

  await open("My Settings");
  const photo = page.getByRole("img", { name: "Picture" });
  // The picture sent was 300 wide and comes back 100 wide. An address beginning with http shows
  // that it is loaded from a server and isn't the local preview.
  await expect.poll(() => photo.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(100);
  await expect.poll(() => photo.getAttribute("src")).toMatch(/^http/);
  const delay = page.getByPlaceholder("No reminder");
  // The chosen format has a comma for decimals, so "1,50" is read as one and a half and shown as
  // "1,5".
  await delay.fill("1,50");
  await delay.blur();
  await expect.poll(() => delay.inputValue()).toBe("1,5");
  await press(page, "Close");
  // The reminder was changed but not saved, so Close asks first.
  await press(page, "Yes");
  await expect.poll(() => page.getByRole("dialog").count()).toBe(0);
});

test.each([
  [/User menu/, "My Settings", "Name"],
  ["Administration", "Account Settings", "Organization"],
])("%s > %s asks before it gives up changes", async (menu, entry, label) => {
  const dialogs = page.getByRole("dialog");
  await press(page, menu);
  await choose(entry);
  await page.getByLabel(label).fill("Half typed");
  await press(page, "Close");
  await press(page, "No");
  expect(await page.getByLabel(label).inputValue()).toBe("Half typed");
  await press(page, "Save");
  await expect.poll(() => dialogs.count()).toBe(0);

  await press(page, menu);
  await choose(entry);
  await expect.poll(() => page.getByLabel(label).inputValue()).toBe("Half typed");
  // Nothing was changed this time, so the window has to close without a question; no Yes is
  // pressed here.
  await press(page, "Close");
  await expect.poll(() => dialogs.count()).toBe(0);
});
