/*
 * Walks from documents on a map to a report handed to another user. The administrator picks a
 * document by its pin, uploads a report file and grants rights to it; a second user then opens,
 * browses and edits that report. The two halves share one sign-in, and the rights must be stored
 * before the reader arrives, since the reader's list of reports depends on them.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { expectAccessible } from "./accessibility.ts";
import { openVexo, signIn, type Vexo } from "./openVexo.ts";
import { button } from "./steps.ts";

let vexo: Vexo;

beforeAll(async () => {
  vexo = await openVexo();
});
afterAll(() => vexo.end());

test("documents are found on the map, and a new report reaches the people whom it is given to", async () => {
  const page = await signIn(await vexo.newDevice());
  const pins = page.locator(".remoteforms-map img");
  await button(page, "Load Latest").click();
  // Set before the first click, so that loading fails once; pressing Map again must then recover
  // and show the pins.
  await vexo.order({ path: "maps/mapcontrol", status: 503 });
  await button(page, "Map").click();
  await page.getByText("Can't load map.").waitFor();
  await button(page, "Map").click();
  await expect.poll(() => pins.count()).toBe(3);
  await expectAccessible(page);

  await pins.last().click();
  await page.getByAltText("Pin").last().press("Enter");
  const row = page.locator(".portal-grid-item-highlight");
  await row.getByRole("checkbox").click();
  // Checking the highlighted row narrows the map to the selection: fewer than the 3 pins from
  // before may remain.
  await expect.poll(() => pins.count()).toBeLessThan(3);

  await button(page, "Administration").click();
  await page.getByRole("menuitem", { name: "Manage Insights" }).click();
  await button(page, "Manage Resources").click();
  const files = page.getByRole("dialog", { name: "Resource Files" });
  await files.getByText("Quality Review.pbix").waitFor();
  // A single byte and an empty type are enough here, and the ö checks that the name survives the
  // upload.
  await page
    .getByLabel("Upload New File")
    .setInputFiles({ name: "Höst.pbix", mimeType: "", buffer: Buffer.from("x") });
  await files.getByText("Höst.pbix (new)").waitFor();
  await expectAccessible(page);
  await files.getByLabel("Close").click();
  await button(page, "Add Access").click();
  await page.getByRole("option", { name: "Höst" }).click();
  // Each right is saved by a PUT of its own. Listening begins before the click, and waiting for
  // the answer keeps the two saves from overlapping.
  for (const right of ["Allow Edit", "Allow All"]) {
    const saved = page.waitForResponse((response) => response.request().method() === "PUT");
    await page.getByRole("row", { name: "Höst" }).getByRole("checkbox", { name: right }).click();
    await saved;
  }
  await expectAccessible(page);

  const reader = await signIn(await vexo.newDevice(), "inspector@vexo.example");
  // The frame is looked up anew at each use, so this locator still works after another report has
  // been chosen.
  const report = reader.frameLocator(".portal-embeddedbi-view iframe");
  await reader.getByRole("tab", { name: "Insights" }).click();
  await report.getByRole("heading", { name: "Document Overview" }).waitFor();
  await reader.getByRole("combobox", { name: "Report" }).click();
  await expect
    .poll(() => reader.getByRole("option").allTextContents())
    .toEqual(["Document Overview", "Höst"]);
  await reader.getByRole("option", { name: "Höst" }).click();
  await report.getByRole("heading", { name: "Höst" }).waitFor();
  await button(reader, "Bookmarks").click();
  await report.getByRole("button", { name: "Everything, by tag" }).click();
  await report.getByRole("table", { name: "By tag" }).waitFor();
  // Editing is open to this user because "Allow Edit" was granted above.
  await button(reader, "Edit").click();
  await report.getByText("Editing.").waitFor();
  await button(reader, "Done").click();
  await report.getByText("Editing.").waitFor({ state: "hidden" });

  // Opening the list and leaving it without a choice must keep the present report, not clear the
  // field.
  await reader.getByRole("combobox", { name: "Report" }).click();
  await reader.keyboard.press("Escape");
  await reader.keyboard.press("Tab");
  await expect.poll(() => reader.getByRole("combobox", { name: "Report" }).inputValue()).toBe("Höst");
  await expectAccessible(reader);
});
