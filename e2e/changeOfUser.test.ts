/*
 * Checks that a change of user on a shared device leaves nothing of the former user behind,
 * neither in open tabs nor in the browser's storages. One user fills four tabs with a new
 * document, an opened one, an administration window, and a search with an export and a chat. After
 * signing out in one tab, all of them are searched for texts that the next user must not see. The
 * unsent document is the exception: it stays on the device, is announced as a number, and shows
 * again for its own user.
 */
import type { BrowserContext, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import {
  chooseForAccount,
  enterCredentials,
  newDocument,
  openDocument,
  openVexo,
  signIn,
  type Vexo,
} from "./openVexo.ts";
import { administrate, button, choose, documents } from "./steps.ts";

/** Of a search, a document, a template, a list, a role and a chat message that the partner has no part in. */
const FORMER_TEXTS =
  /traceable|Audit Nordvik|Supplier Audit|Audit Answers|Freelance Inspector|Da Nang again/g;
/**
 * Kept out of `FORMER_TEXTS`, because this text may stay in the storage while another user is
 * signed in.
 */
const UNSENT_TEXT = "FO-UNSENT";

let vexo: Vexo;
beforeAll(async () => {
  vexo = await openVexo();
});
afterAll(() => vexo.end());

test("the next user finds nothing of the former one in any tab or storage; unsent work waits for its own user", async () => {
  const device = await vexo.newDevice();
  const portal = await signIn(device);
  // Tabs of one device share cookies and storages, which is why signing out in one of them
  // concerns the others.
  const [writing, reading, managing] = await Promise.all([newTab(device), newTab(device), newTab(device)]);
  const tabs = [portal, writing, reading, managing];

  await newDocument(writing, "Final Inspection", "Standard");
  await writing.getByRole("textbox", { name: "Order No." }).fill(UNSENT_TEXT);
  await openDocument(reading, "Audit Nordvik");
  await button(reading, "Exit").waitFor();
  await administrate(managing, "Manage Users");
  await managing.getByText("Freelance Inspector").first().waitFor();

  await portal.getByLabel("Search documents").fill("Nordvik Ull traceable");
  await portal.keyboard.press("Enter");
  await documents(portal).getByRole("row", { name: "Supplier Audit" }).getByRole("checkbox").click();
  await choose(portal, "Actions", "Export", "Pdf");
  await button(portal, "Download").waitFor();
  await portal.locator(".portal-chat-tool").click();
  await portal.getByText("Da Nang again").waitFor();
  // Shows that the search of the storages does find such texts while they are there. Without this,
  // the empty result further down would prove nothing.
  expect(await textsIn(portal.evaluate(readStorages))).toContain("Supplier Audit");

  await chooseForAccount(portal, "Sign Out");
  for (const tab of tabs) await expect.poll(() => textsIn(tab.content())).toEqual([]);
  await enterCredentials(portal, "admin@partner.example");
  for (const tab of tabs) {
    await tab.getByText("This device keeps 1 unsent document").waitFor();
    await button(tab, "OK").click();
    await button(tab, "Load Latest").waitFor();
    expect(await tab.content()).not.toMatch(/In Progress \(/);
    expect(await textsIn(tab.content())).toEqual([]);
  }
  await expect.poll(() => textsIn(portal.evaluate(readStorages))).toEqual([]);

  await chooseForAccount(portal, "Sign Out");
  await enterCredentials(portal, "admin@vexo.example");
  await portal.getByRole("tab", { name: "In Progress (1)" }).click();
  await portal.getByRole("row", { name: UNSENT_TEXT }).waitFor();
});

async function newTab(device: BrowserContext): Promise<Page> {
  const tab = await device.newPage();
  await tab.goto("/");
  return tab;
}

async function textsIn(content: Promise<string>): Promise<string[]> {
  // Without a match, `match` returns null, from which `Set` makes an empty set, so the result is
  // an empty list. Texts found several times are listed once.
  return [...new Set((await content).match(FORMER_TEXTS))];
}

/** Runs in the page. Returns all that the device keeps as one text, but for the application's own files. */
async function readStorages(): Promise<string> {
  const answerOf = <T>(request: IDBRequest<T>) =>
    new Promise<T>((resolve) => request.addEventListener("success", () => resolve(request.result)));
  const kept: unknown[] = [{ ...localStorage }, { ...sessionStorage }];
  for (const { name = "" } of await indexedDB.databases()) {
    const database = await answerOf(indexedDB.open(name));
    // A transaction ends by itself once it has nothing left to do, so each store gets its own
    // instead of sharing one across the awaits.
    for (const store of database.objectStoreNames)
      kept.push(await answerOf(database.transaction(store).objectStore(store).getAll()));
    // A connection left open could hold up the application when it wants to delete the database.
    database.close();
  }
  for (const name of (await caches.keys()).filter((name) => !name.includes("precache")))
    for (const answer of await (await caches.open(name)).matchAll()) kept.push(await answer.text());
  return JSON.stringify(kept);
}
