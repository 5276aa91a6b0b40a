import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type BrowserContext, chromium, type Page } from "playwright-core";
import { afterAll, beforeAll, test } from "vitest";
import { openVexo, signIn, type Vexo } from "../../e2e/openVexo.ts";
import { browserArguments, browserPath } from "../../scripts/browser.ts";
import { compare } from "../compare.ts";

const ROUNDS = 5;
/** A simple phone, six times slower than this machine, in a mobile network with 1.6 Mbit/s. */
const SLOWER = 6;
const network = { offline: false, latency: 150, downloadThroughput: 200_000, uploadThroughput: 94_000 };

let vexo: Vexo;
let profile: string;
let known: BrowserContext;

beforeAll(async () => {
  vexo = await openVexo();
  profile = await mkdtemp(join(tmpdir(), "vexo-profile-"));
  known = await chromium.launchPersistentContext(profile, {
    executablePath: browserPath(),
    args: browserArguments,
    viewport: phone,
    baseURL: vexo.address,
  });
  const page = await signIn(known);
  await page.evaluate(() => navigator.serviceWorker.ready);
  await page.close();
  // Browsers keep the code that these starts compile, but only in a profile of their own.
  for (let start = 0; start < 2; start++) await untilShown(await openSlowly(known, "/"), "Load Latest");
});
afterAll(async () => {
  await known.close();
  await vexo.end();
  await rm(profile, { recursive: true, force: true });
});

test("a start on a slow phone", async () => {
  await compare(
    "Start on a slow phone",
    {
      "an empty page": async () =>
        (await openSlowly(await vexo.newDevice(phone), "/resources/signed-in.html")).close(),
      "the first visit": async () =>
        untilShown(await openSlowly(await vexo.newDevice(phone), "/"), "Sign In"),
      "every other one": async () => untilShown(await openSlowly(known, "/"), "Load Latest"),
    },
    ROUNDS,
  );
});

const phone = { width: 390, height: 844 };

async function openSlowly(device: BrowserContext, address: string): Promise<Page> {
  const page = await device.newPage();
  const browser = await device.newCDPSession(page);
  await browser.send("Emulation.setCPUThrottlingRate", { rate: SLOWER });
  await browser.send("Network.emulateNetworkConditions", network);
  await page.goto(address);
  return page;
}

/** The page looks for the button itself, with each frame: a locator looks half a second apart in the end. */
async function untilShown(page: Page, button: string): Promise<void> {
  await page.waitForFunction(
    (name) =>
      Array.from(document.querySelectorAll("button")).some((shown) => shown.textContent.includes(name)),
    button,
  );
  await page.close();
}
