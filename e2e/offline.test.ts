/*
 * Checks what the application still does when the server is gone, the session has ended or an
 * answer never arrives. The tests share one server but take a new device each, so stored answers
 * and sessions don't mix. A test that stops the server has to start it again, because the next one
 * signs in there.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { TestClient } from "../server/testing/TestClient.ts";
import { chooseForAccount, newDocument, openDocument, openVexo, signIn, type Vexo } from "./openVexo.ts";
import { button } from "./steps.ts";

let vexo: Vexo;

beforeAll(async () => {
  vexo = await openVexo();
});
afterAll(() => vexo.end());

test("without a connection Vexo says so, loses nothing and goes on when it is back", async () => {
  const device = await vexo.newDevice();
  const page = await signIn(device);
  // The reload below happens without a server, so the service worker must be active before the
  // server stops.
  await page.evaluate(() => navigator.serviceWorker.ready);
  await vexo.stopServer();
  await chooseForAccount(page, "Sign Out");
  await page.getByText("No internet connection. Are you online?").waitFor();
  // With the server down, the page itself has to come from what the browser has kept.
  await page.reload();
  await page.getByRole("button", { name: "Administration" }).waitFor();
  expect(await page.evaluate(() => "vexoSettings" in globalThis)).toBe(true); // the API may be named there

  await vexo.startAgain();
  // The first attempt didn't sign the user out, so the menu is still there and the same choice now
  // goes through.
  await chooseForAccount(page, "Sign Out");
  await page.getByLabel("Email").waitFor();
});

test("the last good answer about a data view stays at hand, until the user changes", async () => {
  const device = await vexo.newDevice();
  const page = await signIn(device);
  await page.evaluate(() => navigator.serviceWorker.ready);
  const ask = () =>
    page.evaluate(async () => {
      // `_dc` differs from call to call, so a kept answer can be found again only if that
      // parameter is left out of the comparison.
      const address = `/api/dataviews/forms/1/query?_dc=${Date.now()}&limit=50`;
      return fetch(address)
        .then((answer) => answer.text())
        .catch(() => "failed");
    });
  const path = "dataviews/forms/1/query";
  // The orders are used up one after the other: the first question gets "good", the second "bad".
  await vexo.order({ path, status: 200, body: "good" }, { path, status: 500, body: "bad" });
  expect(await ask()).toBe("good");
  expect(await ask()).toBe("bad");
  await vexo.stopServer();
  // The 500 was passed on to the page but didn't replace the kept answer, so the third question
  // gets "good" again.
  expect(await ask()).toBe("good");

  await vexo.startAgain();
  await chooseForAccount(page, "Switch Account");
  const choose = page.getByRole("dialog", { name: "Switch Account" });
  await choose.getByLabel("Work with Partner").check();
  await choose.getByLabel("Partner", { exact: true }).click();
  await page.getByRole("option", { name: "Lotus Garment Works" }).click();
  await choose.getByRole("button", { name: "Switch Account" }).click();
  await page.getByText("You successfully switched to").waitFor();
  await vexo.stopServer();
  // "failed" means that neither the server nor the browser had an answer, so the former user's one
  // is gone. It is polled because the clearing may end later than the message appears.
  await expect.poll(ask).toBe("failed");
  await vexo.startAgain();
});

test("who goes on offline when the session is over isn't asked to sign in after each document", async () => {
  const device = await vexo.newDevice();
  const page = await signIn(device);
  const leave = async () => {
    // The form isn't complete, so the first click brings the message and the second one leaves.
    await button(page, "Exit").click();
    await page.getByText("Click again to exit.").waitFor();
    await button(page, "Exit").click();
  };
  await newDocument(page, "Lab Test");
  await leave();
  await button(page, "Work Offline").click();
  await page.getByRole("tab", { name: "Portal" }).click();
  // Ends the session for the browser while the server keeps running, so the search below is
  // refused and the page offers to work offline.
  await device.clearCookies();
  await page.getByLabel("Search documents").fill("FO-10231");
  await page.keyboard.press("Enter");
  await button(page, "Work offline").click();
  await page.getByRole("tab", { name: /In Progress/ }).click();
  // Goes in and out twice, as a window asking to sign in after either visit would cover the next
  // click.
  for (let visits = 0; visits < 2; visits++) {
    await page.getByRole("grid", { name: "In Progress" }).getByRole("row").click();
    await leave();
  }
  await page.getByRole("tab", { name: /In Progress/ }).waitFor();
});

test("a document whose page is left while it is on its way is given back when Vexo is open again", async () => {
  const page = await signIn(await vexo.newDevice());
  const server = await TestClient.signedIn(vexo.address);
  const locked = async () => (await server.get("form/?search=FO-10231&locked=true")).json.total;
  await openDocument(page, "FO-10231");
  // Lets the request reach the server but never hands over the answer: the document gets locked
  // while the page goes on waiting.
  await page.route(/applyLock/, async (route) => void (await route.fetch()));
  await button(page, "Edit").click();
  // Without waiting for the lock, the reload could come first, and the 0 below would prove
  // nothing.
  await expect.poll(locked).toBe(1);
  await page.reload();
  await expect.poll(locked).toBe(0);
});
