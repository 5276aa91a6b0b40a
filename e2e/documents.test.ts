/*
 * Covers work on lists of documents and templates: creating documents from the rows of a table,
 * finding one by its fields and opening an old version of it, and rearranging templates that a
 * second device then sees. The tests share one server but sign in on devices of their own, and
 * where something is chosen in a window, the same helper finds the cell by the name of its field.
 * The first test also tells the server to fail a request, to see what the other documents come to.
 */
import type { Locator, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { expectAccessible } from "./accessibility.ts";
import { openDocument, openVexo, signIn, type Vexo } from "./openVexo.ts";
import { button } from "./steps.ts";

let vexo: Vexo;

beforeAll(async () => {
  vexo = await openVexo();
});
afterAll(() => vexo.end());

test("rows of a table become documents with a supplier chosen once, and one failure costs only its own", async () => {
  const page = await signIn(await vexo.newDevice());
  await openDocument(page, "Orders Spring Maren");
  await button(page, "Inspect Orders").click();
  await page.getByPlaceholder("Select Type").click();
  await page.getByRole("option", { name: "Standard" }).click();
  await expectAccessible(page);
  await button(page, "Inspection of an Order").click();

  await cellOf(page, "Supplier").click();
  await page.getByRole("option", { name: "Nordvik Ull" }).click();
  await cellOf(page, "Last Audit").click();
  await button(page, "Search").last().click();
  await page.getByRole("row", { name: /Lotus/ }).getByRole("checkbox").click();
  await button(page, "Confirm Selection").click();
  await cellOf(page, "Last Audit").getByText("Lotus Garment Works").waitFor();
  await expectAccessible(page);
  await button(page, "Create").click();

  await page
    .getByRole("dialog")
    .getByRole("row", { name: /FO-20100/ })
    .getByRole("checkbox")
    .click();
  // The click before took FO-20100 out of the selection, which leaves nine rows.
  await button(page, "Create From 9 Selected Rows").click();
  // Must be ordered before "Yes" sends the requests. One of the nine fails, so eight documents are
  // expected, in the message as well as on the tab.
  await vexo.order({ path: "form/merge", status: 503 });
  await button(page, "Yes").click();
  await page.getByText("8 documents created as in-progress.").waitFor();
  await button(page, "Close").last().click(); // beside the row that failed, it offers another try
  await page.getByRole("tab", { name: "In Progress (8)", selected: true }).waitFor();
  await expectAccessible(page);
  await page
    .getByRole("row", { name: /FO-201\d\d Nordvik Ull/ })
    .first()
    .click();
  // The supplier and the audit were chosen once, before the documents existed, and have to be
  // found in a single one of them.
  await expect.poll(() => page.getByLabel("Last Audit").inputValue()).toBe("Lotus Garment Works");
});

test("the field search finds by picked and typed values, and the history opens an old version", async () => {
  // On a screen this narrow the filters are behind a button, which has to be pressed first.
  const page = await signIn(await vexo.newDevice({ width: 390, height: 800 }));
  await button(page, "Show filters").click();
  await page.getByLabel("Templates").click();
  await page.getByRole("option", { name: "Final Inspection" }).click();
  await page.keyboard.press("Escape");
  await button(page, "Field Search").click();
  await cellOf(page, "Supplier").click();
  // The click has opened an editor in the cell, so the keys go there without a locator.
  await page.keyboard.type("Lotus Garment");
  await page.keyboard.press("Enter");
  await cellOf(page, "Order No.").click();
  await page.keyboard.type("FO-10231");
  await button(page, "Apply Filters").click();
  const rows = page.getByRole("treegrid", { name: "Documents" }).getByRole("row");
  // The last row is opened next, so the filters must have taken effect first, or it could be
  // another document.
  await expect.poll(() => rows.count()).toBe(2);

  await rows.last().getByRole("button", { name: "Document menu" }).click();
  await page.getByRole("menuitem", { name: "History" }).click();
  const first = page.getByRole("row", { name: /Created/ });
  await first.waitFor();
  await expectAccessible(page);
  await first.getByRole("button", { name: "View this version" }).click();
  await expect.poll(() => page.getByLabel("Order No.").inputValue()).toBe("FO-10231");
});

test("a template is dragged into another group, another one renamed and uploaded, and a second device follows", async () => {
  // Both devices load the templates before anything is changed, so the second one starts from the
  // old state.
  const [page, other] = [await manageTemplates(), await manageTemplates()];
  await template(page, "Order Book").hover();
  await page.mouse.down();
  await template(page, "Supplier Audit").hover();
  // Each hover moves the mouse with the button held down. Let go 4 pixels below the upper edge of
  // this row, "Order Book" comes to the group "Quality", which the other device checks.
  await template(page, "Final Inspection").hover({ position: { x: 200, y: 4 } });
  // Letting go sends the new order at once, so the wait has to start before it. The new name goes
  // out with "Upload" instead.
  const sent = page.waitForResponse(/template\/sort/);
  await page.mouse.up();
  await sent;
  await page.getByText("Supplier Audit").dblclick();
  // The tag is part of the name: the other device has to show it as text and not as markup.
  await page.keyboard.type("Factory <b>Audit");
  await page.keyboard.press("Enter");
  await button(page, "Upload").click();
  // The button goes away when the upload is through; a refresh before that could fetch the old
  // name.
  await button(page, "Upload").waitFor({ state: "detached" });
  await button(other, "Refresh").click();
  await template(other, "Factory <b>Audit").waitFor();
  await template(other, "Order Book").getByText("Quality").waitFor();
  await expectAccessible(other);

  await template(other, "Order Book").getByRole("button", { name: "New document" }).click();
  await other.getByLabel("Season").waitFor();
});

async function manageTemplates(): Promise<Page> {
  const page = await signIn(await vexo.newDevice());
  await button(page, "Administration").click();
  await page.getByRole("menuitem", { name: "Manage Templates" }).click();
  // Rows of templates can carry the name of their group as well, so the first match is taken for
  // the group's own row.
  for (const group of ["Purchasing", "Suppliers", "Quality"]) await template(page, group).first().click();
  return page;
}

function template(page: Page, name: string): Locator {
  return page.getByRole("grid", { name: "Templates" }).getByRole("row", { name });
}

function cellOf(page: Page, field: string): Locator {
  // The last cell of the row is the one that holds the value.
  return page.getByRole("dialog").getByRole("row", { name: field }).getByRole("gridcell").last();
}
