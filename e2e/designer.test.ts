import type { Locator, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { expectAccessible } from "./accessibility.ts";
import { newDocument, openVexo, signIn, type Vexo } from "./openVexo.ts";

let vexo: Vexo;
beforeAll(async () => {
  vexo = await openVexo();
});
afterAll(() => vexo.end());

const screen = { width: 1700, height: 1000 };

test("a template is designed, survives a reload, and is filled in in German", {
  timeout: 180_000,
}, async () => {
  const page = await signIn(await vexo.newDevice(screen));
  const canvas = page.locator(".form-body");
  const tree = page.getByRole("treegrid", { name: "Components" });
  const dialog = page.getByRole("dialog").last();
  await showTemplates(page);
  await page.getByRole("button", { name: "New Template" }).click();
  await page.getByRole("button", { name: "Main Menu" }).click();
  await page.getByLabel("Template Name").fill("Parcel Check");
  await page.keyboard.press("Escape");

  // Components come from the toolbox, by way of the canvas or the tree.
  await pick(page, "Layout Type", "Coordinates");
  const parts = [
    ["Number", "Weight"],
    ["Number", "Doubled"],
    ["List", "Origin"],
  ];
  for (const [at, [type, label]] of parts.entries()) {
    await drag(page, tool(page, type), canvas, { x: 56, y: 56 + 60 * at });
    await typeInto(page, property(page, "Label"), label);
  }
  await property(page, "List").click();
  await dialog.getByText("Countries (ISO 3166)").click();
  await drag(page, tool(page, "Plain Box"), tree, { x: 100, y: 600 });
  await typeInto(page, property(page, "Width"), "300");

  await canvas.getByText("Origin").click();
  await page.getByRole("heading", { name: 'Properties of "List"' }).waitFor();
  await drag(page, canvas.getByText("Origin"), canvas.getByText("Origin"), { x: 151, y: 12 });
  const box = canvas.locator(".design-box .design-box");
  await drag(page, box, box, { x: 397, y: 117 }, { x: 297, y: 37 });
  const places = async () => [await canvas.getByLabel("Origin").boundingBox(), await box.boundingBox()];
  await expect.poll(() => box.boundingBox()).toMatchObject({ width: 400, height: 120 });

  await page.getByRole("button", { name: "Toggle advanced data columns." }).click();
  for (const [, label] of parts)
    await typeInto(page, cell(tree.getByRole("row", { name: label }), "keyName"), label);
  await cell(tree.getByRole("row", { name: "Origin" }), "indexed").click();
  await expectAccessible(page);

  await openEditor(page, "Calculations", "Add Formula");
  await typeInto(page, cell(dialog, "display"), "{Doubled}");
  await typeInto(page, cell(dialog, "formula"), "{Wieght} * 2");
  await expect.poll(() => dialog.locator(".formula-wrong").allTextContents()).toEqual(["{Wieght}"]);
  await typeInto(page, cell(dialog, "formula"), "{Weight} * 2");
  await expectAccessible(page);
  await close(page);

  await openEditor(page, "Conditional Styles", "Add Rule");
  await typeInto(page, cell(dialog, "rule"), "{Weight} > 10");
  await cell(dialog, "fields").click();
  await page.getByRole("option", { name: "Doubled (b)" }).click();
  await cell(dialog, "style").click();
  await typeInto(page, cell(page.getByRole("row", { name: "Text Color" }), "value"), "#ff0000");
  await close(page);
  await close(page);

  await openEditor(page, "Default Data", "Add Set");
  await dialog.getByPlaceholder("Select New Item").click();
  await page.getByRole("option", { name: "Weight (a)" }).click();
  await page.keyboard.press("Escape");
  await typeInto(page, cell(dialog, "v"), "12", "Tab");
  await close(page);

  await openEditor(page, "Translations", "Select Translations");
  await page.getByRole("menuitemcheckbox", { name: "German" }).click();
  await page.keyboard.press("Escape");
  await typeInto(page, cell(dialog.getByRole("row", { name: "Weight" }), "tr-de"), "Gewicht");
  await close(page);

  await openEditor(page, "Title and Thumbnail");
  await drag(page, dialog.getByText("Doubled"), dialog.getByLabel("Default Title"));
  await expect.poll(() => dialog.getByLabel("Default Title").inputValue()).toBe("{Doubled}");
  await close(page);

  const before = await places();
  await page.reload();
  await page.getByRole("tab", { name: "Templates" }).click();
  await chooseForTemplate(page, "Parcel Check", "Edit");
  await expect.poll(places).toEqual(before);
  await page.getByRole("button", { name: "Exit" }).click();

  const uploaded = page.waitForResponse((response) => /\/template\/?$/.test(response.url()));
  await page.getByRole("button", { name: "Upload" }).click();
  const stored = await (await uploaded).json();
  expect(stored).toMatchObject({
    titleTpl: "{b}",
    calculations: [{ display: "{b}", formula: "{a} * 2" }],
    defaultData: [{ data: [{ k: "a", v: 12 }] }],
  });
  expect(stored.keyMap[2]).toMatchObject({
    name: "Origin",
    indexed: true,
    listReference: { listId: "countries" },
  });
  await chooseForTemplate(page, "Parcel Check", "Publish For New");
  await page.getByText("Template published.").waitFor();

  const inGerman = await vexo.newDevice();
  await inGerman.route("**/account/login*/**", async (route) => {
    const response = await route.fetch();
    await route.fulfill({ response, json: { ...(await response.json()), locale: "de" } });
  });
  const reader = await signIn(inGerman);
  await newDocument(reader, "Parcel Check");
  const doubled = reader.getByLabel("Doubled");
  await expect.poll(() => reader.getByLabel("Gewicht").inputValue()).toBe("12");
  await expect.poll(() => doubled.inputValue()).toBe("24");
  await expect.poll(() => doubled.evaluate((input) => getComputedStyle(input).color)).toBe("rgb(255, 0, 0)");

  await reader.getByLabel("Origin").fill("Uruguay");
  await reader.getByRole("option", { name: "Uruguay" }).click();
  await reader.getByRole("button", { name: "Submit" }).click();
  await reader.getByRole("button", { name: "Yes" }).click();
  const answered = reader.waitForResponse((response) => response.url().includes("search=Uruguay"));
  await reader.getByLabel("Search documents").fill("Uruguay");
  await reader.keyboard.press("Enter");
  expect(await (await answered).text()).toContain('"title":"24"');
});

test("a template that was only looked at is free for a colleague at once", async () => {
  for (const user of ["admin@vexo.example", "designer@vexo.example"]) {
    const page = await signIn(await vexo.newDevice(screen), user);
    await showTemplates(page);
    await chooseForTemplate(page, "Final Inspection", "Edit");
    await page.getByRole("button", { name: "Next Page" }).click();
    for (const editor of [
      "Title and Thumbnail",
      "Calculations",
      "Conditional Styles",
      "Default Data",
      "Translations",
    ]) {
      await openEditor(page, editor);
      await close(page);
    }
    await page.getByRole("button", { name: "Exit" }).click();
    await page.getByText("Template unlocked.").waitFor();
  }
});

async function showTemplates(page: Page): Promise<void> {
  await page.getByRole("button", { name: "Administration" }).click();
  await page.getByRole("menuitem", { name: "Manage Templates" }).click();
}

async function chooseForTemplate(page: Page, name: string, entry: string): Promise<void> {
  const search = page.getByRole("toolbar", { name: "Templates" }).getByLabel("Search");
  await search.fill(name);
  await search.press("Enter");
  const row = page.getByRole("grid", { name: "Templates" }).getByRole("row", { name });
  await row.getByRole("button", { name: "Template menu" }).click();
  await page.getByRole("menuitem", { name: entry, exact: true }).click();
}

async function openEditor(page: Page, editor: string, button?: string): Promise<void> {
  await page.getByRole("button", { name: "Main Menu" }).click();
  await page.getByRole("menuitem", { name: editor }).click();
  await page.getByRole("dialog", { name: editor }).waitFor();
  if (button) await page.getByRole("button", { name: button }).click();
}

function close(page: Page): Promise<void> {
  return page.getByRole("dialog").last().getByRole("button", { name: "Close" }).click();
}

function tool(page: Page, type: string): Locator {
  return page.getByRole("treegrid", { name: "Toolbox" }).getByText(type, { exact: true }).first();
}

function cell(around: Locator, column: string): Locator {
  return around.locator(`[data-column="${column}"]`);
}

function property(page: Page, name: string): Locator {
  const rows = page.getByRole("grid", { name: "Properties" }).getByRole("row");
  return cell(
    rows.filter({ has: page.locator('[data-column="displayName"]').getByText(name, { exact: true }) }),
    "value",
  );
}

async function typeInto(page: Page, target: Locator, text: string, end = "Enter"): Promise<void> {
  await target.click();
  await target.locator("input, textarea").fill(text);
  await page.keyboard.press(end);
}

async function pick(page: Page, name: string, choice: string): Promise<void> {
  await property(page, name).click();
  await page.getByRole("option", { name: choice }).click();
}

/** Places are measured from the corners of the two elements. */
async function drag(
  page: Page,
  from: Locator,
  to: Locator,
  drop = { x: 10, y: 10 },
  hold = { x: 10, y: 10 },
): Promise<void> {
  await from.hover({ position: hold });
  const { x, y } = (await to.boundingBox())!;
  await page.mouse.down();
  await page.mouse.move(x + drop.x, y + drop.y, { steps: 4 });
  await page.mouse.up();
}
