/*
 * Follows users through the list of documents: searching, saving a search, opening, selecting,
 * losing the server, and coming in by a link. Most steps wait for a text that appears when the one
 * before is done, since the next click depends on it. The first test builds up one state from
 * start to end, so its steps can't be reordered or left out. The tests share a server but have
 * devices of their own.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { expectAccessible } from "./accessibility.ts";
import { openVexo, PASSWORD, signIn, type Vexo } from "./openVexo.ts";
import { answerTo, button } from "./steps.ts";

let vexo: Vexo;

beforeAll(async () => {
  vexo = await openVexo();
});
afterAll(() => vexo.end());

test("documents are found, the search is saved, the place is kept, and work goes on without the server", async () => {
  const page = await signIn(await vexo.newDevice());
  // Matches both wordings, so the same locator works before and after the selection: "42 Results",
  // then "2 of 42 selected".
  const counter = page.getByRole("status").filter({ hasText: /Results|selected/ });
  await button(page, "Load Latest").click();
  // Accepts 100 to 199, so a few documents more or less in the examples do no harm.
  await counter.getByText(/^1\d\d Results$/).waitFor();
  await expectAccessible(page);

  // Case doesn't matter and the star stands for the rest: this finds "Pre-Production".
  await page.getByLabel("Search documents").fill("PRE-prod*");
  await button(page, "Show filters").click();
  await page.getByLabel("Templates").click();
  await page.getByRole("option", { name: "Sample Review" }).click();
  await page.keyboard.press("Escape");
  await counter.getByText("42 Results").waitFor();
  await button(page, "Save As").click();
  // The tag has to appear letter by letter in the row's name, not as bold text.
  await page.keyboard.type("Last <b>samples");
  await page.keyboard.press("Enter");
  await page.getByRole("row", { name: "Last <b>samples", selected: true }).waitFor();
  await page.reload();
  // After the reload the row's name also holds the number of matches, and the search is still the
  // selected one.
  await page.getByRole("row", { name: "Last <b>samples 42", selected: true }).waitFor();
  await button(page, "Remove Sample Review").waitFor();

  const list = page.getByRole("treegrid", { name: "Documents" });
  // The list must be filled before it is scrolled, as an empty one has nowhere to go.
  await counter.getByText("42 Results").waitFor();
  await list.evaluate((element) => element.scrollTo(0, 1500));
  const [one, two, three] = [19, 20, 21].map((index) => list.locator(`[data-index="${index}"]`));
  await one.getByRole("checkbox").click();
  await two.getByRole("checkbox").click();
  // Taken before the document is opened and compared after it is left: the row must be at the very
  // same spot.
  const place = await three.boundingBox();
  // Counting starts here, so the searches made above don't matter. The 0 below means that the way
  // back used the list already loaded.
  const searches = countSearches(page);
  await three.getByText("Pre-Production").click();
  await button(page, "Exit").click();
  await counter.getByText("2 of 42 selected").waitFor();
  await three.locator('[data-tip="Last viewed"]').waitFor();
  await expect.poll(() => three.boundingBox()).toEqual(place);
  expect(searches()).toBe(0);

  await button(page, "Actions").click();
  await page.getByRole("menuitem", { name: "Work Offline" }).click();
  // The number is that of the two selected rows; the third was just opened and left.
  await page.getByRole("tab", { name: "In Progress (2)", selected: true }).waitFor();
  await page.getByRole("tab", { name: "Portal" }).click();
  await one.getByLabel("Locked").waitFor();

  await vexo.stopServer();
  await button(page, "Refresh").click();
  await page.getByRole("heading", { name: "Lost connection" }).waitFor();
  await vexo.startAgain();
  // The page can be quicker to find the server again: then the button is gone.
  await button(page, "Retry")
    .click({ timeout: 5000 })
    .catch(() => undefined);
  await counter.getByText("42 Results").waitFor();
});

test("on a phone, related documents lie over the list, outlast an open document, and give way to tiles", async () => {
  const page = await signIn(await vexo.newDevice({ width: 390, height: 844 }), "service@vexo.example");
  await button(page, "Load Latest").click();
  // Without `exact`, "Documents" would match "Related documents", too, and the locator would find
  // two lists.
  const list = page.getByRole("treegrid", { name: "Documents", exact: true });
  const tree = page.getByRole("treegrid", { name: "Related documents" });
  await list.getByRole("row", { name: "FO-10244" }).locator("[data-part=opener]").click();
  await tree.getByText("Audit Lotus").waitFor();
  // Equal boxes mean that the tree covers the list completely and doesn't push it aside.
  await expect.poll(() => tree.boundingBox()).toEqual(await list.boundingBox());

  await tree.getByText("Audit Lotus").click();
  await button(page, "Exit").click();
  await tree.locator("[data-part=opener]").first().click();
  await tree.waitFor({ state: "hidden" });

  await button(page, "Tile view").click();
  await page.getByLabel("Select FO-10244").check();
  await expectAccessible(page);
  await button(page, "List view").click();
  await list.getByRole("row", { name: "FO-10244", selected: true }).waitFor();
  // The page as a whole must not scroll sideways: its content may be no wider than the 390 pixels
  // of the device.
  await expect.poll(() => page.evaluate(() => document.documentElement.scrollWidth)).toBeLessThanOrEqual(390);
});

test("a link opens its document after the first sign-in, and only once", async () => {
  const colleague = await signIn(await vexo.newDevice());
  // Begins to listen before the click, since an answer that came earlier would be missed.
  const listed = colleague.waitForResponse(/\/form\/\?/);
  await button(colleague, "Load Latest").click();
  const [{ formId, title }] = (await answerTo(colleague, await listed)).forms;

  const page = await (await vexo.newDevice()).newPage();
  // `signIn` opens the bare address and would lose the form's id, so the window is filled in by
  // hand here.
  await page.goto(`/?form=${formId}`);
  await page.getByLabel("Email").fill("admin@vexo.example");
  await page.getByLabel("Password").fill(PASSWORD);
  await page.getByLabel("Password").press("Enter");
  await expect.poll(() => page.title(), { timeout: 15_000 }).toBe(`Vexo - ${title}`);
  await button(page, "Exit").click();
  // `exact` matters: "1 Result" is also part of "101 Results".
  await page.getByText("1 Result", { exact: true }).waitFor();
  expect(page.url()).toBe(`${vexo.address}/`);
  // A new search has to show other documents again; the link's id must not go on narrowing the
  // list.
  await page.getByLabel("Search documents").press("Enter");
  await page.getByText("1 Result", { exact: true }).waitFor({ state: "hidden" });
});

/** Returns how many lists of documents the page has asked for since. */
function countSearches(page: Page): () => number {
  let count = 0;
  page.on("request", (request) => {
    // Compares the path without its query, so any search counts, while requests for a single
    // document, with a longer path, don't.
    if (new URL(request.url()).pathname === "/api/form/") count += 1;
  });
  // Returns a function and not the number, as the listener goes on counting and the caller wants
  // the value at the time of asking.
  return () => count;
}
