/*
 * Takes new list items from the clipboard all the way into a document, then checks that a
 * half-typed item survives a reload. The first test pastes two suppliers, sets up a copying
 * relationship between templates, creates a document through it and finds a pasted supplier on
 * offer there. Both tests work on the shared page variable, which the second one replaces with a
 * new device.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { expectAccessible } from "./accessibility.ts";
import { openVexo, signIn, type Vexo } from "./openVexo.ts";
import { administrate, pick, press } from "./steps.ts";

let vexo: Vexo;
let page: Page;

beforeAll(async () => {
  vexo = await openVexo();
  page = await signIn(await vexo.newDevice());
});
afterAll(() => vexo.end());

/**
 * Both helpers look up page when called, so they follow when the second test assigns another one.
 */
const pane = (name: string) => page.getByRole("region", { name });
const dialog = (name: string) => page.getByRole("dialog", { name });

test("items pasted into a list are offered by a document that is created through a new relationship", async () => {
  await administrate(page, "Manage Lists");
  await dialog("Manage Lists").getByText("Suppliers").click();
  await press(page, "Import from Clipboard");
  // Tabs separate the columns and line ends the items; the second item leaves out the third
  // column. The <b> must come through as plain characters, never as markup.
  await dialog("Import Data to List")
    .getByRole("textbox")
    .fill("Fjell <b> Søm\tFJE\tOslo\r\nDelta Dye\tDEL\r\n");
  await press(page, "OK");
  // The request reaches the server, but its answer is thrown away once, so the browser believes
  // that the upload failed. The second Upload repeats work already done.
  await page.route("**/api/list/*", (route) => route.fetch().then(() => route.abort()), { times: 1 });
  await press(page, "Upload");
  await page.getByText("No internet connection").waitFor();
  await press(page, "Upload");
  await page.getByRole("button", { name: "Upload" }).waitFor({ state: "hidden" });
  await press(page, "History");
  await dialog("Change History").getByText("Created").waitFor();
  await dialog("Change History").locator(".grid-opener").first().click();
  // Exactly two additions are expected: the repeated upload may not add the items again.
  await expect
    .poll(() => page.locator(".list-change").allTextContents())
    .toEqual(["Added Fjell <b> Søm, FJE", "Added Delta Dye, DEL"]);
  await expectAccessible(page);
  await press(page, "Close");
  await expectAccessible(page);
  await press(page, "Close");

  await administrate(page, "Manage Relationships");
  await pane("From this Template").getByText("Supplier Audit").click();
  await pane("To this Template").getByText("Inspect an Order").waitFor();
  await press(page, "Add Template");
  await dialog("Select Template").getByText("Supplier Audit").click();
  await page.getByRole("combobox", { name: "Action" }).click();
  await pick(page, "Copy");
  await pane("Using these Settings").getByRole("heading").click();
  await pane("Using these Settings").getByRole("textbox", { name: "Name" }).fill("Audit Again");
  await page.getByRole("checkbox", { name: "Skip Default Data" }).click();
  await press(page, "Field Mappings");
  await press(page, "Add Field Mapping");
  // Typed without choosing a field, so the new mapping must have taken the focus.
  await page.keyboard.type("(supplier)");
  await pick(page, "Supplier (supplier)");
  await expectAccessible(page);
  await press(page, "Save");
  await page.getByText("Supplier Audit (Audit Again)").waitFor();
  await press(page, "Close");

  await page.getByLabel("Search documents").fill("Lotus");
  await page.keyboard.press("Enter");
  await page
    .getByRole("row", { name: /Supplier Audit/ })
    .first()
    .getByRole("checkbox")
    .click();
  await page.getByRole("button", { name: /^New/ }).click();
  await page.getByRole("menuitem", { name: "Create new form" }).click();
  await dialog("Create New").getByRole("searchbox").fill("Again");
  await press(page, "Audit Again");
  const supplier = page.getByRole("combobox", { name: "Supplier" });
  // The supplier comes from the selected audit through the field mapping, which shows that the
  // relationship copies it.
  await expect.poll(() => supplier.inputValue()).toBe("Lotus Garment Works");
  await supplier.fill("Fjell");
  await pick(page, "Fjell <b> Søm");
});

test("an item that is being typed outlasts a reload", async () => {
  page = await signIn(await vexo.newDevice()); // the other one comes back with its open document
  const openSizes = async () => {
    await page.reload();
    await administrate(page, "Manage Lists");
    await dialog("Manage Lists").getByText("Sizes").click();
  };
  // Opened once before typing, and again afterwards to reload the page with the entry unfinished.
  await openSizes();
  await page.getByText("Input new item").click();
  // No Enter follows, so the item has not been confirmed when the page reloads.
  await page.keyboard.type("XXL");
  await openSizes();
  await page.getByRole("gridcell", { name: "XXL" }).waitFor();
});
