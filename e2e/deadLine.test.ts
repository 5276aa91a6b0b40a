import type { BrowserContext, Page, Route } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { newDocument, openVexo, signIn, type Vexo } from "./openVexo.ts";
import { button, documents, press } from "./steps.ts";

/** Milliseconds of the page's clock, which the tests move on. */
const PATIENCE = 3000;
const SOON = 1000;
const SECONDS = 5000;
/** Entries of the menus that lead to a tab, to another page, or to a window that asks nothing when it opens. */
const LEADS_ELSEWHERE = /Templates|Task|Categories|Switch Account|Get Help|About|Refresh/;

let vexo: Vexo;

beforeAll(async () => {
  vexo = await openVexo();
});
afterAll(() => vexo.end());

async function newPage(): Promise<Page> {
  const device = await vexo.newDevice();
  await device.clock.install();
  const page = await signIn(device);
  await button(page, "New").waitFor();
  return page;
}

/** Swallows whatever goes to the server, as a dead line does. Returns how to bring the line back. */
async function cutLine(device: BrowserContext): Promise<() => Promise<void>> {
  const swallowed: Route[] = [];
  const swallow = (route: Route) => void swallowed.push(route);
  await device.route("**/api/**", swallow);
  return async () => {
    await device.unroute("**/api/**", swallow);
    for (const route of swallowed) await route.abort().catch(() => undefined); // most were called off
  };
}

/** Does something that blocks the page on a dead line, and presses "Cancel" as long as the page is blocked. */
async function callOff(page: Page, act: () => Promise<unknown>): Promise<void> {
  const blocks = page.locator(".mask, .progress");
  const repair = await cutLine(page.context());
  await act();
  await blocks.first().waitFor();
  await page.clock.runFor(PATIENCE);
  await button(page, "Cancel").click();
  await expect
    .poll(async () => {
      await page.clock.runFor(SOON);
      // This clock outruns a busy machine: the page can send something only after the first "Cancel".
      await page.locator(".mask button").evaluateAll((buttons: HTMLElement[]) => buttons[0]?.click());
      return blocks.count();
    })
    .toBe(0);
  await repair();
}

test.each(["Administration", "User menu"])("each window of the menu %s can be called off", async (menu) => {
  const page = await newPage();
  const openMenu = () => page.getByRole("button", { name: menu }).click();
  await openMenu();
  const entries = await page.getByRole("menuitem").allTextContents();
  await page.keyboard.press("Escape");
  for (const entry of entries.filter((entry) => !LEADS_ELSEWHERE.test(entry)))
    await callOff(page, async () => {
      await openMenu();
      await page.getByRole("menuitem").filter({ hasText: entry }).click();
    });
  await button(page, "Load Latest").click();
  await documents(page).getByText("FO-10231").first().waitFor();
});

test("whatever is done with documents can be called off", async () => {
  const page = await newPage();
  const row = documents(page).getByRole("row", { name: "FO-10238" });
  const chooseInRow = async (entry: string) => {
    await row.getByRole("button").last().click();
    await page.getByRole("menuitem", { name: entry, exact: true }).click();
  };
  await button(page, "Load Latest").click();
  await row.waitFor();

  await callOff(page, () => row.getByText("FO-10238").click());
  for (const entry of ["Edit", "History", "Attachments", "Manage Access"])
    await callOff(page, () => chooseInRow(entry));
  await callOff(page, async () => {
    await chooseInRow("Delete");
    await press(page, "Yes");
  });

  await newDocument(page, "Lab Test");
  await page.getByRole("textbox", { name: "Style" }).fill("A-1");
  await callOff(page, async () => {
    await button(page, "Submit").click();
    await press(page, "Yes");
  });
  await page.getByRole("tab", { name: "In Progress (1)" }).waitFor();
  await page.getByRole("tab", { name: "Portal" }).click();
  await chooseInRow("Edit");
  await page.getByRole("textbox", { name: "Order No." }).fill("FO-99999");
  await callOff(page, async () => {
    await button(page, "Exit").click();
    await press(page, "Discard");
  });
  await page.getByRole("tab", { name: "In Progress (1)" }).waitFor(); // only the one that is still to be sent
});

test("what was missing on a dead line is there soon after the server answers again", async () => {
  const page = await newPage();
  const { clock } = page;
  await page.getByRole("tab", { name: "Tasks" }).click();
  const task = page.getByText("Visit Nordvik Ull in Bergen").first();
  await task.waitFor();
  const repair = await cutLine(page.context());
  await page.reload();
  await button(page, "New Task").waitFor();
  await repair();
  await clock.runFor(SECONDS);
  await task.waitFor();

  await page.getByRole("tab", { name: "Portal" }).click();
  const repairAgain = await cutLine(page.context());
  await button(page, "Load Latest").click();
  await repairAgain();
  await clock.runFor(SECONDS);
  await documents(page).getByText("FO-10231").first().waitFor();
});
