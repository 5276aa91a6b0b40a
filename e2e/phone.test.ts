/*
 * Opens forms, windows, menus and the chat at the size of a phone and requires `misfits` to find
 * nothing in them. The tests run at the same time against one server and browser, so each opens a
 * context of its own through `signInOn`. `expectFitting` repeats the check until the list is empty
 * or time runs out, and its second argument says in a failure which screen was meant.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { TestClient } from "../server/testing/TestClient.ts";
import { misfits } from "./misfits.ts";
import { addNarrowForm } from "./narrowForm.ts";
import { newDocument, openVexo, signIn, type Vexo } from "./openVexo.ts";
import { button } from "./steps.ts";

/** What a phone's browser leaves of 844 pixels. */
const upright = { width: 390, height: 664 };
const sideways = { width: 640, height: 360 };
/**
 * `isMobile` makes the browser lay out pages as a phone does, and `tap` throws without `hasTouch`.
 */
const phone = {
  userAgent:
    "Mozilla/5.0 (Linux; Android 14; Pixel 8) AppleWebKit/537.36 Chrome/131.0.0.0 Mobile Safari/537.36",
  isMobile: true,
  hasTouch: true,
};

/** So many screens take their time on a busy machine. */
const options = { timeout: 360_000 };

let vexo: Vexo;
beforeAll(async () => {
  vexo = await openVexo();
});
afterAll(() => vexo.end());

test.concurrent("every page of every example template fits a phone", options, async () => {
  // Has to come before `templates()`, or the list would lack this form and it would go unchecked.
  await addNarrowForm(vexo.address);
  const page = await signInOn(phone);
  for (const { name, defaultData } of await templates()) {
    await newDocument(page, name, defaultData.length > 1 ? defaultData[0].name : undefined);
    const next = page.getByRole("navigation", { name: "Pages" }).getByRole("button", { name: "Next" });
    // `isVisible` below answers at once. Asked before the document is open, it would say no, and
    // the loop would end after one page.
    await button(page, "Exit").waitFor();
    await expectFitting(page, name);
    // Ends where "Next" is disabled, on the last page, or missing, as in a form without page
    // navigation.
    while ((await next.isVisible()) && (await next.isEnabled())) {
      await next.click();
      await expectFitting(page, name);
    }
    await discard(page);
  }
});

// A row holds the words for the test's title, the options of the browser context, and the entries
// to open by the menu they are in. The empty options of the second row give a small window without
// touch or a phone's user agent, for entries checked there instead.
test.concurrent.each([
  [
    "a phone",
    phone,
    {
      "Document menu": ["Groups", "Attachments", "History", "Manage Access", "Share To Partner"],
      Administration: [
        "Account Settings",
        "Manage Users",
        "Manage Partners",
        "Manage Tags",
        "Manage Workflows",
        "Manage Insights",
      ],
      "User menu": ["My Settings", "Group Settings", "Watchlist Settings"],
    },
  ],
  ["a narrow page", {}, { Administration: ["Import Data", "Manage Relationships", "Manage Lists"] }],
])("every window fits %s, upright and sideways", options, async (_, device, menus) => {
  const page = await signInOn(device);
  await page.setViewportSize(sideways);
  await button(page, "Load Latest").click();
  for (const [menu, entries] of Object.entries(menus)) {
    for (const entry of entries) {
      // Several buttons can carry the name, such as "Document menu" in the list, and any one will
      // do.
      await page.getByRole("button", { name: menu }).first().click();
      await page.getByRole("menuitem", { name: entry, exact: true }).click();
      const close = button(page.getByRole("dialog"), "Close");
      await close.waitFor();
      await expectFitting(page, `${entry}, sideways`);
      // The window is turned while it stays open, so it has to adapt and not just open at the
      // right size. Turning back afterwards gives the next entry the same start.
      await page.setViewportSize(upright);
      await expectFitting(page, entry);
      await page.setViewportSize(sideways);
      await close.click();
      // A window that is still closing could catch the click on the next menu.
      await close.waitFor({ state: "detached" });
    }
  }
});

test.concurrent(
  "what is typed after a quick choice goes into the field that lay under its list",
  options,
  async () => {
    const page = await signInOn(phone);
    await newDocument(page, "Final Inspection", "Standard");
    await page.getByRole("navigation", { name: "Pages" }).getByRole("button", { name: "Next" }).tap();
    const severity = page.getByRole("combobox", { name: "Severity" });
    const pieces = page.getByRole("textbox", { name: "Pieces", exact: true });
    await severity.tap();
    await page.getByRole("option", { name: "Critical" }).waitFor();
    // The place is measured while the list lies over the field. Tapping at bare coordinates
    // matters here, as a locator's own `tap` would wait until nothing covers the field.
    const { x, y, height } = (await pieces.boundingBox()) ?? expect.fail("no field");
    const tap = () => page.touchscreen.tap(x + 9, y + height / 2);
    // The same point is tapped twice: first it hits the option on top, then the field beneath.
    await tap();
    // Asks every 10 milliseconds, so that the second tap follows the choice as closely as
    // possible.
    await expect.poll(() => severity.inputValue(), { interval: 10 }).toBe("Critical");
    await tap();
    // Types into whatever has the focus, so "7" would end up elsewhere if the second tap were
    // swallowed.
    await page.keyboard.type("7");
    expect(await pieces.inputValue()).toBe("7");
  },
);

test.concurrent("menus and calendars use the whole page", options, async () => {
  const page = await signInOn(phone);
  await button(page, "Load Latest").click();
  await page.getByRole("button", { name: "Document menu" }).nth(2).click();
  await page.getByRole("menu").waitFor();
  await expectFitting(page, "a document's menu");
  await page.keyboard.press("Escape");
  await button(page, "Show filters").click();
  await page.setViewportSize(sideways);
  await button(page, "Open").first().click();
  await button(page, "Today").waitFor();
  await expectFitting(page, "a calendar");
});

test.concurrent("the chat fits a phone that is turned while it is open", options, async () => {
  const page = await signInOn(phone);
  await button(page, "Chat").click();
  await page.getByRole("grid", { name: "Direct Messages" }).getByText("Minh Tran").waitFor();
  await expectFitting(page, "the chat");
  await page.setViewportSize(sideways);
  await expectFitting(page, "the chat, sideways");
});

test.concurrent("a designer, who designs at a desk, gets no empty menu on a phone", options, async () => {
  const page = await signInOn(phone, "designer@vexo.example");
  await page.setViewportSize(sideways);
  await page.getByText("Fjellheim Outdoor").waitFor();
  // `count` doesn't wait, and 0 would also be true of a page that is still empty; that is why a
  // document's text is awaited first.
  expect(await button(page, "Administration").count()).toBe(0);
});

async function discard(page: Page): Promise<void> {
  const isIncomplete = page.getByText("Click again to exit.");
  const answer = button(page, "Discard");
  // A message left from the last document would be taken for this one's below, and "Exit" would be
  // pressed once too often.
  await isIncomplete.waitFor({ state: "detached" }); // said of the document before
  await button(page, "Exit").click();
  // A complete document asks at once what to do with it; an incomplete one first wants a second
  // click.
  await isIncomplete.or(answer).waitFor();
  if (await isIncomplete.isVisible()) await button(page, "Exit").click();
  await answer.click();
  await page.getByLabel("Search documents").waitFor();
}

async function signInOn(device: object, userName?: string): Promise<Page> {
  // `viewport` comes after the spread, so every device starts upright, whatever its own options
  // say.
  const context = await vexo.browser.newContext({ ...device, viewport: upright, baseURL: vexo.address });
  return signIn(context, userName);
}

async function templates(): Promise<{ name: string; defaultData: { name: string }[] }[]> {
  const client = await TestClient.signedIn(vexo.address);
  const all: { templateId: string }[] = (await client.get("template/status/")).json;
  // The details are fetched side by side, and `Promise.all` keeps them in the order of the list.
  return Promise.all(all.map(async ({ templateId }) => (await client.get(`template/${templateId}`)).json));
}

/** Waits, as what a window shows may still be loading. */
function expectFitting(page: Page, what: string): Promise<void> {
  return vi.waitFor(async () => expect(await misfits(page), what).toEqual([]), {
    timeout: 20_000,
    interval: 200,
  });
}
