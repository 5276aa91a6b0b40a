/*
 * Checks what a device keeps by itself: templates while the server is down, a document edited in
 * two tabs, and a photo whose document is discarded in another tab. Tabs are pages of one browser
 * context and so share its local storage, which is watched to learn when something typed has been
 * stored. A new tab is opened only after that, or it could start from an older state. The tests
 * use one server but a new device each.
 */
import type { BrowserContext, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { newDocument, openVexo, signIn, type Vexo } from "./openVexo.ts";
import { answerTo, button } from "./steps.ts";

let vexo: Vexo;

beforeAll(async () => {
  vexo = await openVexo();
});
afterAll(() => vexo.end());

test("after the sign-in the device has the company's templates, also without a connection", async () => {
  const device = await vexo.newDevice();
  const page = await signIn(device);
  await newDocument(page, "Lab Test");
  await page.getByRole("button", { name: "Exit" }).click();
  await page.getByText('"Style"').waitFor(); // it is missing
  await page.getByRole("button", { name: "Exit" }).click();
  await page.getByRole("button", { name: "Discard" }).click();
  await page.getByLabel("Search documents").waitFor();
  // The server may stop only once a service worker is active, or nothing could answer the reload.
  await page.evaluate(() => navigator.serviceWorker.ready);
  await vexo.stopServer();
  await page.reload();
  await newDocument(page, "Lab Test");
  await page.getByLabel("Style").waitFor();
  // The tests after this one use the same server.
  await vexo.startAgain();
});

test("a document that is open in two tabs keeps what is typed in either", async () => {
  const device = await vexo.newDevice();
  const one = await signIn(device);
  await newDocument(one, "Final Inspection", "Standard");
  await order(one).fill("FO-1");
  await kept(one, '"FO-1"');

  const two = await openAgain(device);
  await lotSize(two).fill("500");
  await kept(two, '"v":500');
  await one.getByText("This document was changed in another tab.").waitFor();
  await one.getByRole("button", { name: "OK" }).click();
  await expect.poll(() => lotSize(one).inputValue()).toBe("500");
  // Typed after the other tab's change has been taken over: storing it must not bring back the lot
  // size from before.
  await order(one).fill("FO-2");
  await kept(one, '"FO-2"');
  // With both tabs closed, the next one is the only one and gets the document by itself, without a
  // detour through the list.
  await Promise.all([one.close(), two.close()]);

  const again = await device.newPage();
  await again.goto("/");
  await expect.poll(() => order(again).inputValue()).toBe("FO-2");
  await expect.poll(() => lotSize(again).inputValue()).toBe("500");
});

test("a link opens its document while another one is filled in, and what is discarded in one tab loses no photo in another", async () => {
  const device = await vexo.newDevice();
  const one = await signIn(device);
  const listed = one.waitForResponse(/\/form\/\?/);
  await button(one, "Load Latest").click();
  const [{ formId, title }] = (await answerTo(one, await listed)).forms;
  await newDocument(one, "Sample Review");
  await one.getByLabel("Style").fill("S-1");
  const choosing = one.waitForEvent("filechooser");
  await one.getByRole("button", { name: "Photo" }).click();
  await (await choosing).setFiles("server/seed/pictures/jacket.svg");
  // Choosing a file takes effect later; without this wait, the discard in the other tab could come
  // before the photo is stored.
  await kept(one, "storeId");

  const linked = await device.newPage();
  await linked.goto(`/?form=${formId}`);
  await expect.poll(() => linked.title()).toBe(`Vexo - ${title}`);
  await button(linked, "Exit").click();
  // The linked document has neither replaced the one being filled in nor been added to it: the
  // count is still 1.
  await linked.getByRole("tab", { name: "In Progress (1)" }).waitFor();

  const two = await openAgain(device);
  await button(two, "Exit").click();
  await button(two, "Discard").click();
  await two.getByLabel("Search documents").waitFor();
  // The first tab still holds the document that was just discarded in the second, and goes on with
  // it up to the submission.
  await one.getByLabel("Color").fill("Slate");
  await button(one, "Submit").click();
  const sent = one.waitForRequest((request) => request.method() === "POST" && /form\/$/.test(request.url()));
  await button(one, "Yes").click();
  // The list must have this one entry, so a lost photo fails the test and a doubled one does, too.
  expect((await sent).postDataJSON().files).toMatchObject([{ key: "photo", property: "src" }]);
});

/** Opens in a new tab what another one shows: by itself, it comes in that one only. */
async function openAgain(device: BrowserContext): Promise<Page> {
  const page = await device.newPage();
  await page.goto("/");
  await page.getByRole("tab", { name: "In Progress (1)" }).click();
  // Works with a single document in progress, as the click fails when several rows match.
  await page.getByRole("grid", { name: "In Progress" }).getByRole("row").click();
  return page;
}

const order = (page: Page) => page.getByRole("textbox", { name: "Order No." });
const lotSize = (page: Page) => page.getByLabel("Lot Size");

/** Waits until the device has the text. */
async function kept(page: Page, text: string): Promise<void> {
  // A text that is already stored somewhere ends the wait at once, so the callers type something
  // new each time.
  await page.keyboard.press("Tab");
  await page.waitForFunction(
    (part) => Object.values({ ...localStorage }).some((entry) => entry.includes(part)),
    text,
  );
}
