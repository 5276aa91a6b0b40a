/*
 * Drives one signed-in page through the views of lab tests and then through a form that picks lab
 * tests itself. The steps lean on each other: the documents ticked in the list are those the views
 * are opened for, and the locator of the table's window serves again for the window that the
 * form's search opens. The server is started before the test and ended after it.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { expectAccessible } from "./accessibility.ts";
import { newDocument, openVexo, signIn, type Vexo } from "./openVexo.ts";

let vexo: Vexo;
beforeAll(async () => {
  vexo = await openVexo();
});
afterAll(() => vexo.end());

test("lab tests are read as a table and as the company's own chart, and picked in a form", async () => {
  const page = await signIn(await vexo.newDevice({ width: 1280, height: 600 }));
  page.setDefaultTimeout(10_000);
  await page.getByLabel("Search documents").fill("Fabric of");
  await page.keyboard.press("Enter");
  await page.getByRole("treegrid", { name: "Documents" }).getByText("Fabric of").first().waitFor();
  await page.getByLabel("Select all").first().click();

  // The table is back as it was after a row's document has been read.
  await chooseView(page, "Lab Results");
  const table = page.getByRole("dialog", { name: "Lab Results" });
  const grid = table.getByRole("grid");
  // Sorted by number, LT-4101 is on the first page of twenty and LT-4139 far down the second,
  // where it takes scrolling to reach.
  await table.getByRole("columnheader", { name: "Report No." }).click();
  await grid.getByText("LT-4101").waitFor();
  await table.getByRole("button", { name: "Next page" }).click();
  await table.getByText("21 - 40").waitFor();
  await expectAccessible(page);
  await table.getByRole("row", { name: "LT-4139" }).scrollIntoViewIfNeeded();
  const scrolled = () => grid.evaluate(({ scrollTop }) => scrollTop);
  const offset = await scrolled();
  // With an offset of 0, the comparison after the return would also pass for a table that had lost
  // its place.
  expect(offset).toBeGreaterThan(0);
  await table.getByRole("row", { name: "LT-4139" }).getByRole("button", { name: "Open document" }).click();
  await table.waitFor({ state: "hidden" });
  await expect.poll(() => page.getByLabel("Report Number").inputValue()).toBe("LT-4139");
  await page.getByRole("button", { name: /^(Exit|Close)/ }).click();
  await table.getByText("21 - 40").waitFor();
  await expect.poll(scrolled).toBe(offset);
  await table.getByRole("button", { name: "Close" }).click();

  // The company's page draws in a sandbox, and listens to nobody else.
  await page.getByLabel("Select all").first().check();
  await chooseView(page, "Water Column Chart");
  const chart = page.frameLocator("iframe");
  await chart.getByText("Bræ Parka, Rust").waitFor();
  const body = chart.locator("body");
  // Without the page's origin, a sandboxed frame may not touch localStorage: the browser throws,
  // and its message names the sandbox.
  await expect(body.evaluate(() => localStorage.length)).rejects.toThrow("sandboxed");
  // Sent by the page to itself, so its source is not the frame. The chart has to go on working
  // after it.
  await page.evaluate(() => postMessage('{"command":"failed"}', "*"));
  // The text stands in for the browser's print dialog and shows that the command has reached the
  // frame.
  await body.evaluate(() => {
    window.print = () => document.body.append("Printed");
  });
  await page.getByRole("button", { name: "Print" }).click();
  await chart.getByText("Printed").waitFor();
  await page.getByRole("dialog").getByRole("button", { name: "Close" }).click();

  await page.getByLabel("Select all").first().uncheck();
  await newDocument(page, "Sample Review");
  await page.getByRole("button", { name: /search/i }).click();
  await table.getByRole("columnheader", { name: "Report No." }).click();
  await table.getByRole("row", { name: "LT-4101" }).getByLabel("Select row").click();
  // The second row is on another page, so the first choice has to outlast the paging to make two.
  await table.getByRole("button", { name: "Next page" }).click();
  await table.getByRole("row", { name: "LT-4122" }).getByLabel("Select row").click();
  await table.getByText("2 rows selected").waitFor();
  await table.getByRole("button", { name: "Confirm Selection" }).click();
  await expect
    .poll(() => page.locator(".tags .tag").allInnerTexts())
    .toMatchObject([/LT-4101/, /LT-4122/].map((text) => expect.stringMatching(text)));
});

async function chooseView(page: Page, name: string): Promise<void> {
  await page.getByRole("button", { name: "Actions", exact: true }).last().click();
  await page.getByRole("menuitem", { name: "Views" }).click();
  await page.getByRole("menuitem", { name }).click();
}
