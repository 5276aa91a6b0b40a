/*
 * Takes one document through the life of an attachment and a tag. A text file is uploaded, given a
 * type, viewed, downloaded and deleted; then a tag is set and the name of its setter looked up.
 * The steps share one page and build on each other, so a window left open or a menu left closed
 * matters to the step after it.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { openDocument, openVexo, signIn, type Vexo } from "./openVexo.ts";

let vexo: Vexo;

beforeAll(async () => {
  vexo = await openVexo();
});
afterAll(() => vexo.end());

test("a document gets files and tags, and tells who has set them", async () => {
  const device = await vexo.newDevice();
  const page = await signIn(device);
  const choose = async (name: string) => {
    await page.getByRole("button", { name: "More Options" }).click();
    await page.getByRole("menuitem", { name }).click();
  };
  await openDocument(page, "FO-10231");

  await choose("Attachments");
  const file = {
    name: "plan.txt",
    mimeType: "text/plain",
    buffer: Buffer.from("Check the seams. ".repeat(9)),
  };
  await page.getByLabel("Browse").setInputFiles(file);
  const row = page.getByRole("row", { name: "plan.txt" });
  await row.getByText("Select type").click();
  await page.getByRole("option", { name: "Certificate" }).click();
  // A click outside the cell ends the choice of the type, and the row can then show it as plain
  // text.
  await page.getByRole("heading", { name: "Manage Attachments" }).click();
  await row.getByText("Certificate").waitFor();

  // The preview opens as a new page of the same device, so the device is asked for it, while the
  // download belongs to the page. Both waits begin before their click, so that neither event is
  // missed.
  const [preview] = await Promise.all([
    device.waitForEvent("page"),
    row.getByRole("button", { name: "View" }).click(),
  ]);
  await preview.getByText("Check the seams.").waitFor();
  await preview.close();
  const [download] = await Promise.all([
    page.waitForEvent("download"),
    row.getByRole("button", { name: "Download" }).click(),
  ]);
  expect(download.suggestedFilename()).toBe("plan.txt");

  await row.getByRole("button", { name: "Delete this attachment" }).click();
  await page.getByRole("button", { name: "Yes" }).click();
  await page.getByRole("button", { name: "Show Deleted" }).click();
  await row.getByText("(deleted)").waitFor();
  await page.getByRole("button", { name: "Close" }).click();

  await choose("Tags");
  await page.getByRole("menuitemcheckbox", { name: "In Review" }).click();
  await page.getByRole("menuitemcheckbox", { name: "In Review", checked: true }).waitFor();
  await page.keyboard.press("Escape");
  await page.keyboard.press("Escape");
  await page.getByRole("button", { name: "Properties" }).click();
  await page.locator(".tags-container").getByText("In Review").click();
  await page.getByText("Tagged by").getByText("Ingrid Solberg").waitFor();
});
