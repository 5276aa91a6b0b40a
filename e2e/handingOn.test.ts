/*
 * Follows two imported documents through their whole life among three users: the owner imports
 * them, opens them to a colleague, shares them with a partner, withdraws both and exports them. It
 * is one long test because each step needs the state left by the one before, above all the
 * selection made after the import. After each change of rights the affected user searches again,
 * and the number of rows found tells whether it took effect: 2, then 1 for the partner and 0 for
 * the colleague.
 */
import { readFile } from "node:fs/promises";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { expectAccessible } from "./accessibility.ts";
import { openVexo, signIn, type Vexo } from "./openVexo.ts";
import { button, choose, documents } from "./steps.ts";

let vexo: Vexo;
beforeAll(async () => {
  vexo = await openVexo();
});
afterAll(() => vexo.end());

/**
 * Counts the rows whose name contains "IM-700", which fits both IM-7001 and IM-7002.
 */
async function expectFound(page: Page, count: number): Promise<void> {
  await page.getByLabel("Search documents").fill("IM-700");
  // Listening starts before the click, since a quick answer could otherwise be missed. Without
  // this wait, rows from an earlier search might be counted.
  const answered = page.waitForResponse(/search=IM-700/);
  await button(page, "Refresh").click();
  await answered;
  await expect
    .poll(() => documents(page).getByRole("row", { name: "IM-700" }).count(), { timeout: 15_000 })
    .toBe(count);
}

test("imported documents are opened to a colleague, shared with a partner, exported, and taken back", async () => {
  const device = await vexo.newDevice();
  const page = await signIn(device);
  await choose(page, "Administration", "Import Data");
  await page.getByText("3 documents created.").waitFor();
  // A heading and two lines make 2 documents. The message about 3 is there before the upload, so
  // it cannot be mistaken for this result.
  const buffer = Buffer.from("Order No.,Supplier\nIM-7001,LOT\nIM-7002,LOT\n");
  await page.getByLabel("Browse Upload").setInputFiles({ name: "orders.csv", mimeType: "text/csv", buffer });
  await page.getByText("2 documents created.").waitFor();
  await button(page, "Close").click();
  await expectFound(page, 2);
  // all() takes the boxes present at that moment without waiting, so expectFound has to come
  // first.
  for (const box of await documents(page).getByRole("checkbox").all()) await box.click();

  await choose(page, "Actions", "Manage Access");
  await page.getByText("Select user").click();
  await page.getByRole("option", { name: "Nguyễn Thị Hồng" }).click();
  await expectAccessible(page);
  // Has to be arranged before saving: the failed request is what brings up Retry, and the second
  // attempt must go through.
  await vexo.order({ method: "PUT", path: "form/*", status: 503 });
  await button(page, "Save and Close").click();
  await button(page, "Yes, confirm").click();
  await button(page, "Retry").click();
  await page.getByText("Access has been changed successfully").waitFor();

  const colleague = await signIn(
    await vexo.newDevice({ width: 390, height: 800 }),
    "freelancer@vexo.example",
  );
  await button(colleague, "Notifications").click();
  await colleague.getByRole("row", { name: "IM-7001" }).getByLabel("Show documents").click();
  await documents(colleague).getByText("IM-7001").waitFor();
  // Two documents were opened to the colleague, so the counter stands at 2 until the notifications
  // are dismissed.
  await colleague.locator('[data-counter="2"]').waitFor();
  await button(colleague, "Notifications").click();
  await expectAccessible(colleague);
  await button(colleague, "Dismiss All").click();
  await colleague.getByText("No new notifications").waitFor();
  await button(colleague, "Close").click();
  await expectFound(colleague, 2);

  await choose(page, "Actions", "Share to Partners");
  await button(page, "Share to Partners").click();
  await button(page, "Yes").click();
  await page.getByText("2 documents successfully shared.").waitFor();
  await button(page, "OK").click();
  const partner = await signIn(await vexo.newDevice(), "admin@partner.example");
  await expectFound(partner, 2);
  await button(partner, "Notifications").click();
  await partner.getByText("Shared by Ingrid Solberg").first().waitFor();
  await partner.keyboard.press("Escape");

  // This removal starts from the menu of a document, not from the actions for the selection, so
  // the partner keeps one of the two.
  await choose(page, "Document menu", "Share To Partner");
  await button(page, "Remove this partner").click();
  await expectAccessible(page);
  await button(page, "Confirm").click();
  await page.getByText("Start sharing your forms!").waitFor();
  await button(page, "Close").click();
  await expectFound(partner, 1);

  await choose(page, "Actions", "Manage Access");
  await page.getByRole("checkbox", { name: "Grant/Revoke Access for All", checked: true }).click();
  await button(page, "Delete access for all").click();
  await button(page, "Save and Close").click();
  await button(page, "Yes, confirm").click();
  // The dialogs close when saving is done; searching sooner could still find the documents under
  // the old rights.
  await expect.poll(() => page.getByRole("dialog").count(), { timeout: 15_000 }).toBe(0);
  await expectFound(colleague, 0);

  await choose(page, "Actions", "Export", "Pdf");
  await expect.poll(() => page.getByRole("list", { name: "Exports" }).getByRole("listitem").count()).toBe(2);
  // The exports must outlast a reload, as they are fetched from the list afterwards.
  await page.reload();
  await choose(page, "Actions", "Export", "Show Exports");
  const saved = page.waitForEvent("download");
  await button(page, "Download").first().click();
  const file = await saved;
  // Either document may come first in the list, hence the open last digit.
  expect(file.suggestedFilename()).toMatch(/^Final Inspection_IM-700\d Lotus Garment Works\.pdf$/);
  // Latin-1 turns each byte into one character, so binary content can be read as text to check its
  // opening mark.
  expect(await readFile(await file.path(), "latin1")).toMatch(/^%PDF/);
}, 180_000);
