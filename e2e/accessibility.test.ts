/*
 * Walks through the running application in a browser and checks its accessibility at each stop.
 * The tests share one application, started before the first and ended after the last, but each
 * takes a device of its own, so no sign-in carries over. Two kinds of check are used: one for the
 * whole page as it stands, and one that goes through a part of it by keyboard with forced colours
 * on. Steps wait for a visible result before checking, as the page changes asynchronously.
 */
import type { Locator } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { expectAccessible, expectClear } from "./accessibility.ts";
import { newDocument, openDocument, openVexo, signIn, type Vexo } from "./openVexo.ts";

let vexo: Vexo;

beforeAll(async () => {
  vexo = await openVexo();
});
afterAll(() => vexo.end());

test("the start page and its sign-in", async () => {
  // Skips the signIn helper that the other tests use, since here the page is wanted as it is
  // before signing in.
  const page = await (await vexo.newDevice()).newPage();
  await page.goto("/");
  const signInButton = page.getByRole("button", { name: "Sign In", exact: true }).first();
  await signInButton.waitFor();
  await expectAccessible(page);
  await signInButton.click();
  await page.getByLabel("Email").waitFor();
  await expectAccessible(page);
});

test("the portal, and a document with its attachments", async () => {
  const page = await signIn(await vexo.newDevice());
  await page.getByRole("button", { name: "Load Latest" }).waitFor();
  await expectAccessible(page);
  await expectAllClear(page.locator(".portal"));
  await openDocument(page, "FO-10231");
  // Nothing clicks into the document: the locator matches only if opening it has put the focus on
  // a page, which the End key below relies on.
  const read = page.locator(".vexo-page:focus");
  await read.waitFor();
  await page.keyboard.press("End");
  // Scrolling may take a moment, so the position is polled. Anything above 0 proves that the key
  // reached the page.
  await expect.poll(() => read.evaluate(({ scrollTop }) => scrollTop)).toBeGreaterThan(0);
  await page.getByRole("button", { name: "More Options" }).click();
  await expectAccessible(page);
  await page.getByRole("menuitem", { name: "Attachments" }).click();
  await page.getByLabel("Browse").waitFor();
  await expectAccessible(page);
});

test("the keyboard goes on where it was, after a document, related documents and notifications", async () => {
  const page = await signIn(await vexo.newDevice());
  await page.getByRole("button", { name: "Load Latest" }).press("Enter");
  // Gives the text of the active row, but only while the grid itself has the focus; otherwise the
  // result is false. The grid keeps the focus on its own element and names the active cell in
  // aria-activedescendant, so document.activeElement alone wouldn't tell the row.
  const activeRow = (list: string) =>
    page.getByRole("treegrid", { name: list, exact: true }).evaluate((element) => {
      const cell = document.getElementById(element.getAttribute("aria-activedescendant") ?? "");
      return element === document.activeElement && cell?.closest("[role=row]")?.textContent;
    });
  await expect.poll(() => activeRow("Documents")).toBeTruthy();
  // Moves two rows down, to LR-2417. After opening and leaving the document, that row must be
  // active again, not the first one.
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await page.getByRole("button", { name: "Exit" }).press("Enter");
  await expect.poll(() => activeRow("Documents")).toContain("LR-2417");

  await page.keyboard.press("ArrowUp");
  // Waits until the move has happened; otherwise the name read below could still be that of the
  // old row.
  await expect.poll(() => activeRow("Documents")).not.toContain("LR-2417");
  // Which of the examples is the latest depends on the hour.
  const [name] = /FO-10244|Bræ Parka/.exec(String(await activeRow("Documents"))) ?? [];
  await page.keyboard.press("ArrowRight");
  await expect.poll(() => activeRow("Related documents")).toContain(name);
  // From the first cell, ArrowLeft leads out of the related documents and back to the row they
  // belong to.
  await page.keyboard.press("Control+Home");
  await page.keyboard.press("ArrowLeft");
  await expect.poll(() => activeRow("Documents")).toContain(name);

  const bell = page.getByRole("button", { name: "Notifications" });
  const clickAsSafari = () => bell.dispatchEvent("click"); // the button doesn't get the focus
  // Opens the notifications once without and once with the focus on the bell. Closing them must
  // bring the focus to the bell in both cases, even if it wasn't there before.
  for (const open of [clickAsSafari, () => bell.press("Enter")]) {
    await open();
    // Pressing a key on this button focuses it first, so the focus is inside the list when Escape
    // closes it.
    await page.getByRole("button", { name: "Dismiss All" }).press("Escape");
    await expect.poll(() => bell.evaluate((button) => button === document.activeElement)).toBe(true);
  }
});

test("every page of a new inspection, with every menu, list and calendar on it, and the question at its end", async () => {
  const page = await signIn(await vexo.newDevice());
  await newDocument(page, "Final Inspection", "Standard");
  const next = page.getByRole("navigation", { name: "Pages" }).getByRole("button", { name: "Next" });
  await next.waitFor();
  await expectAllClear(page.getByRole("toolbar", { name: "Document" }));
  // Pages other than the current one are inert. A locator is looked up anew at each use, so this
  // one finds the new page after every Next.
  const card = page.locator(".form-body .card:not([inert])");
  await expectAccessible(page);
  await expectAllClear(card);
  // The first page was checked above; the loop ends on the last, where Next is disabled.
  while (await next.isEnabled()) {
    await next.click();
    await expectAccessible(page);
    await expectAllClear(card);
  }
  await page.getByRole("button", { name: "Exit" }).click();
  await page.getByRole("button", { name: "Exit" }).click(); // what is missing was named
  await page.getByRole("dialog", { name: "Unsaved Changes" }).waitFor();
  await expectAccessible(page);
});

test("readings in a laboratory report", async () => {
  const page = await signIn(await vexo.newDevice());
  await newDocument(page, "Laboratory Report");
  await page.getByRole("navigation", { name: "Pages" }).getByRole("button", { name: "Next" }).click();
  await page.getByLabel("Samples...").fill("S1");
  await page.keyboard.press("Enter");
  await page.getByRole("gridcell", { name: "—" }).first().click();
  // The tab character leaves the cell, which completes the entry. The 7 is a reading outside the
  // tolerance, and the next line waits for it to be marked.
  await page.keyboard.type("7\t");
  await page.locator(".out-of-tolerance").waitFor();
  await expectAccessible(page);
  await expectAllClear(page.locator(".form-body .card:not([inert])"));
});

/** Goes to every cell of the tables in a part of the page, and opens every menu, list and calendar there, all by keys. */
async function expectAllClear(part: Locator): Promise<void> {
  const page = part.page();
  // Stays on for both loops below, so whatever opens is checked in forced colours; the last line
  // gives the page its normal setting back.
  await page.emulateMedia({ forcedColors: "active" });
  // Matches menu buttons, comboboxes, and inputs with a field button somewhere after them among
  // their siblings.
  const openers = "button[aria-haspopup=menu], input:is([role=combobox], :has(~ .field-button))";
  const opened = page.locator(".floating-panel:not(.tip), [role=dialog]");
  for (const opener of await part.locator(openers).all()) {
    // The list includes openers that are hidden or disabled. Nothing would open for them, and the
    // wait below would time out.
    if (!(await opener.isVisible()) || (await opener.isDisabled())) continue;
    // Enter opens what declares a popup; the other inputs open their list or calendar with
    // Alt+ArrowDown.
    await opener.press((await opener.getAttribute("aria-haspopup")) ? "Enter" : "Alt+ArrowDown");
    await opened.waitFor();
    await page.locator(".mask").waitFor({ state: "detached" }); // a search window asks the server
    await page.keyboard.press("ArrowDown");
    await expectClear(page);
    await page.keyboard.press("Escape");
    // The old panel has to be gone before the next opener is pressed. Otherwise the wait for an
    // open panel could be met by the one that is closing.
    await opened.waitFor({ state: "detached" });
  }
  for (const grid of await part.getByRole("grid").all()) {
    if (!(await grid.isVisible())) continue;
    await grid.focus();
    await page.keyboard.press("Enter");
    // Enter starts editing and Tab carries it to the next cell. The loop ends when a Tab leaves no
    // cell in editing, so a table with three editable cells in reach is checked three times here
    // and once more after the loop.
    while (await grid.locator(".edited").count()) {
      await expectClear(page);
      await page.keyboard.press("Tab");
    }
    await expectClear(page); // where a new row would begin
  }
  await page.emulateMedia({ forcedColors: null });
}
