/*
 * Drives the filling in of forms in a real browser, from the first field to the submitted
 * document, including lost connections, keyboards, phones and fingers. The tests share one running
 * program but sign in on browser contexts of their own, so local drafts do not pass from one to
 * another. The helpers at the end carry the common path: create an inspection, fill its order,
 * turn to a page and fill a row of findings. They wait for the field or value that they bring
 * about, so the steps can follow one another directly.
 */
import type { Locator, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { newDocument, openDocument, openVexo, signIn, type Vexo } from "./openVexo.ts";

let vexo: Vexo;

beforeAll(async () => {
  vexo = await openVexo();
});
afterAll(() => vexo.end());

test("a template is filled in page by page: totals, rules and rows follow", async () => {
  const page = await signIn(await vexo.newDevice());
  await newInspection(page);
  await fillOrder(page, "FO-20001");
  await page.getByText("50", { exact: true }).waitFor(); // the sample for 500 pieces at level II

  await turnTo(page, "Findings");
  const rows = page.getByRole("region", { name: "Findings" });
  await fillFinding(page, 0, "Critical", "3");
  await rows.getByRole("button", { name: "Add", exact: true }).click();
  await fillFinding(page, 1, "Minor", "2");
  // The rows hold 3 and 2 pieces, so a 2 in the first row afterwards proves that the second has
  // moved up with its content.
  await rows.getByRole("button", { name: "Move", exact: true }).click();
  await rows.getByRole("button", { name: "Move 2 up" }).click();
  await rows.getByRole("button", { name: "Move", exact: true }).click();
  await expect.poll(() => rows.getByLabel("Pieces", { exact: true }).first().inputValue()).toBe("2");

  await turnTo(page, "Result");
  await page.getByText("Rejected", { exact: true }).first().waitFor();
  // The calculated "Rejected" does not bring up the reason by itself; the field appears once the
  // radio button is checked.
  await expect.poll(() => page.getByLabel("Reason").count()).toBe(0);
  await page.getByRole("radio", { name: "Rejected" }).check();
  await page.getByLabel("Reason").waitFor();
});

test("who goes through a form by keyboard in French begins in its first field, and stores what they mean", async () => {
  const device = await vexo.browser.newContext({ baseURL: vexo.address, locale: "fr-FR" });
  const page = await signIn(device);
  await newInspection(page);
  // Polls, because the focus may move a moment after the step that causes it.
  const isFocused = (label: string) =>
    expect
      .poll(() => page.getByLabel(label, { exact: true }).evaluate((field) => field.matches(":focus")))
      .toBe(true);
  await isFocused("Order No.");
  await page.keyboard.type("FO-20003");
  // Day and month can be told apart here: read in the French order this is 5 January, read month
  // first it would be 1 May. The expected "05 Jan 2026" below settles which one was taken.
  await page.getByLabel("Date", { exact: true }).fill("05/01/2026");
  await page.keyboard.press("Tab");
  await isFocused("Start");
  // Start is passed without typing and must stay empty: visiting a field may not fill it in.
  await page.keyboard.press("Tab");
  const shown = ["Order No.", "Date", "Start"].map((label) =>
    page.getByLabel(label, { exact: true }).inputValue(),
  );
  expect(await Promise.all(shown)).toEqual(["FO-20003", "05 Jan 2026", ""]);

  await turnTo(page, "Result");
  await page.getByRole("radio", { name: "Accepted" }).focus();
  // An arrow key moves the choice within a radio group. Reason can take the focus on the next Tab
  // only if that choice has made it appear.
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Tab");
  await isFocused("Reason");
});

test("a sentence that was cut off by a closed tab is there again, and can be sent once the line is back", async () => {
  const device = await vexo.newDevice();
  const page = await signIn(device);
  // The page is opened again without a connection further down, which works only if the service
  // worker is active before the line is cut.
  await page.evaluate(() => navigator.serviceWorker.ready);
  await newInspection(page);
  await fillOrder(page, "FO-20002");
  await turnTo(page, "Findings");
  await fillFinding(page, 0, "Major", "1");
  // Typed key by key and never left: the tab closes with the cursor still in the field, so the
  // draft cannot depend on a change or blur event.
  await page.getByLabel("Remark").pressSequentially("The seam opens at the");
  await device.setOffline(true);
  await page.close();

  // A new page in the same context shares its storage. Nothing is clicked to open the document:
  // turnTo works at once because the draft comes back by itself.
  const again = await device.newPage();
  await again.goto("/");
  await turnTo(again, "Findings");
  await expect.poll(() => again.getByLabel("Remark").inputValue()).toBe("The seam opens at the");
  await turnTo(again, "Result");
  await again.getByRole("radio", { name: "Accepted" }).check();
  await device.setOffline(false);
  await again.getByRole("button", { name: "Submit" }).click();
  await again.getByRole("button", { name: "Yes" }).click();
  await again.getByRole("button", { name: "Load Latest" }).click();
  await again.getByRole("treegrid", { name: "Documents" }).getByText("FO-20002").waitFor();
  // The draft has to go once the server holds the document, or the same form would be listed
  // twice.
  await expect.poll(() => again.getByRole("tab", { name: "In Progress" }).count()).toBe(0);
});

test("leaving an incomplete form says what is missing, also without a line before all files have come", async () => {
  // With service workers blocked, whatever the page has not loaded before the line is cut stays
  // out of reach.
  const device = await vexo.browser.newContext({ baseURL: vexo.address, serviceWorkers: "block" });
  const page = await signIn(device);
  await newInspection(page);
  await turnTo(page, "Result");
  await device.setOffline(true);
  await page.getByRole("button", { name: "Exit" }).click();
  // The first Exit names the missing field and stays in the form, now showing that field although
  // it was pressed on the Result page. The second one offers to leave.
  await page.getByText('"Order No."').waitFor();
  await orderOf(page).waitFor();
  await page.getByRole("button", { name: "Exit" }).click();
  await page.getByRole("button", { name: "Work Offline" }).click();
  // A click needs exactly one match, so this also requires that the grid holds a single row.
  await page.getByRole("grid", { name: "In Progress" }).getByRole("row").click();
  await orderOf(page).waitFor();
});

test("a discarded change leaves the server's document as it was, and free for others", async () => {
  const page = await signIn(await vexo.newDevice());
  await openDocument(page, "FO-10231");
  await page.getByRole("button", { name: "Edit" }).click();
  await orderOf(page).fill("FO-99999");
  await page.getByRole("button", { name: "Submit" }).waitFor();
  await page.getByRole("button", { name: "Exit" }).click();
  await page.getByRole("button", { name: "Discard" }).click();

  const colleague = await signIn(await vexo.newDevice(), "inspector@vexo.example");
  await openDocument(colleague, "FO-10231");
  await colleague.getByRole("button", { name: "Edit" }).click();
  // Being editable shows that the first user no longer holds the document; the number then shows
  // that FO-99999 never reached the server.
  await expect.poll(() => orderOf(colleague).isEditable()).toBe(true);
  await expect.poll(() => orderOf(colleague).inputValue()).toBe("FO-10231");
});

test("on a phone the pages are one tap apart, and nothing is cut off", async () => {
  const page = await signIn(await vexo.newDevice({ width: 390, height: 844 }));
  await newInspection(page);
  await page.getByRole("button", { name: "Next Page" }).click();
  await page.getByLabel("Defect", { exact: true }).waitFor();
  // Content wider than the window raises scrollWidth above 390. The wait for Defect ensures that
  // the second page is measured, not the first.
  const width = await page.evaluate(() => document.documentElement.scrollWidth);
  expect(width).toBeLessThanOrEqual(390);
});

test("a finger takes a chosen item away at its × only: beside it, the list opens", async () => {
  const phone = { viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true };
  const page = await signIn(await vexo.browser.newContext({ baseURL: vexo.address, ...phone }));
  await newInspection(page);
  const colours = page.getByRole("combobox", { name: "Colours" });
  const remove = page.getByRole("button", { name: "Remove Black" });
  await colours.tap();
  await page.getByRole("option", { name: "Black", exact: true }).tap();
  await page.keyboard.press("Escape");

  // The tap lands 4 pixels left of the button at half its height, just outside it. Blue Dark can
  // be chosen next only if that tap opened the list.
  const { x, y, height } = (await remove.boundingBox()) ?? expect.fail("no ×");
  await page.touchscreen.tap(x - 4, y + height / 2);
  await page.getByRole("option", { name: "Blue Dark", exact: true }).tap();
  await remove.tap();
  await remove.waitFor({ state: "detached" });
  await page.getByRole("button", { name: "Remove Blue Dark" }).waitFor();
});

async function newInspection(page: Page): Promise<void> {
  await newDocument(page, "Final Inspection", "Standard");
  await orderOf(page).waitFor();
}

function orderOf(page: Page): Locator {
  return page.getByRole("textbox", { name: "Order No." });
}

/**
 * The lot size of 500 is what the expected sample of 50 in the first test rests on.
 */
async function fillOrder(page: Page, order: string): Promise<void> {
  await orderOf(page).fill(order);
  await pick(page, "Supplier", "Lotus Garment Works");
  await page.getByLabel("Lot Size").fill("500");
}

/**
 * Rows count from 0, and the row must exist already: a second finding needs a press on Add before
 * it is filled as row 1.
 */
async function fillFinding(page: Page, row: number, severity: string, pieces: string): Promise<void> {
  await pick(page, "Area", "Sewing", row);
  await pick(page, "Defect", "Open seam", row);
  await pick(page, "Severity", severity, row);
  await page.getByLabel("Pieces", { exact: true }).nth(row).fill(pieces);
}

/**
 * Typing narrows the options, and the first one containing the text is clicked. The final poll
 * holds back the next step until the field has taken the choice over.
 */
async function pick(page: Page, label: string, text: string, row = 0): Promise<void> {
  const field = page.getByLabel(label, { exact: true }).nth(row);
  await field.fill(text);
  await page.getByRole("option", { name: text }).first().click();
  await expect.poll(() => field.inputValue()).toBe(text);
}

/**
 * An entry of the page menu may have either of two roles, so both are accepted; the caption must
 * fit one entry only.
 */
async function turnTo(page: Page, caption: string): Promise<void> {
  await page.getByRole("navigation", { name: "Pages" }).locator(".page-button").click();
  await page
    .getByRole("menuitemcheckbox", { name: caption })
    .or(page.getByRole("menuitem", { name: caption }))
    .click();
}
