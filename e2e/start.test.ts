import type { BrowserContext, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { openVexo, password, signIn, type Vexo } from "./openVexo.ts";

let vexo: Vexo;

beforeAll(async () => {
  vexo = await openVexo();
});
afterAll(() => vexo.end());

test("signing in shows who is signed in, lives on after a reload, and ends by signing out", async () => {
  const device = await vexo.newDevice();
  const page = await device.newPage();
  const failures = watch(page);
  await page.goto("/");
  await page.getByRole("button", { name: "Sign In", exact: true }).click();
  await page.getByLabel("Email").fill("admin@vexo.example");
  await page.getByLabel("Password").fill("wrong");
  await page.getByLabel("Password").press("Enter");
  await page.getByText("Wrong email or password.").waitFor();
  await page.getByLabel("Password").fill(password);
  await page.getByLabel("Password").press("Enter");
  await page.getByRole("heading", { name: "Ingrid Solberg" }).waitFor();
  expect(await page.getByRole("dialog").count()).toBe(0);

  await page.reload();
  await page.getByText("Fjellheim Outdoor").waitFor();
  await page.getByRole("button", { name: "Sign Out" }).click();
  await page.getByLabel("Email").waitFor();
  expect(await page.getByLabel("Email").inputValue()).toBe("admin@vexo.example");
  expect(failures).toEqual([]);
});

test("without a connection Vexo says so, loses nothing and goes on when it is back", async () => {
  const device = await vexo.newDevice();
  const page = await signIn(device);
  await page.evaluate(() => navigator.serviceWorker.ready);
  await vexo.stopServer();
  await page.getByRole("button", { name: "Sign Out" }).click();
  await page.getByText("No internet connection. Are you online?").waitFor();
  await page.reload();
  await page.getByRole("heading", { name: "Ingrid Solberg" }).waitFor();

  await vexo.startAgain();
  await page.getByRole("button", { name: "Sign Out" }).click();
  await page.getByLabel("Email").waitFor();
});

test("a user goes on for another company, or with a partner", async () => {
  const device = await vexo.newDevice();
  const page = await signIn(device);
  await page.getByRole("button", { name: "Switch Account" }).click();
  const choose = page.getByRole("dialog", { name: "Switch Account" });
  await choose.getByLabel("Work with Partner").check();
  await choose.getByRole("button", { name: "Switch Account" }).click();
  await page.getByText("You successfully switched to").waitFor();
  await page.getByText("Working with").waitFor();
});

test("on a phone nothing is cut off", async () => {
  const device = await vexo.newDevice({ width: 390, height: 844 });
  const page = await device.newPage();
  await page.goto("/");
  await page.getByRole("button", { name: "Sign In", exact: true }).click();
  await page.getByLabel("Email").waitFor();
  expect(await cutOff(page)).toEqual([]);
  await page.close();
  expect(await cutOff(await signIn(device))).toEqual([]);
});

test("the page runs no script but the application's own", async () => {
  const page = await openPage(await vexo.newDevice());
  const ran = await page.evaluate(async () => {
    const script = document.createElement("script");
    script.textContent = "document.title = 'inline'";
    document.head.append(script);
    // The browser's test tools may evaluate, but what runs later is on its own.
    return new Promise((resolve) => {
      setTimeout(() => {
        try {
          resolve(new Function("return 'evaluated'")());
        } catch {
          resolve(document.title);
        }
      });
    });
  });
  expect(ran).toBe("Vexo");
});

async function openPage(device: BrowserContext): Promise<Page> {
  const page = await device.newPage();
  await page.goto("/");
  await page.getByRole("button", { name: "Sign In", exact: true }).waitFor();
  return page;
}

/** Script errors, and what the security policy has refused. */
function watch(page: Page): string[] {
  const failures: string[] = [];
  page.on("pageerror", (error) => failures.push(error.message));
  page.on("console", (message) => {
    if (message.text().includes("Content Security Policy")) failures.push(message.text());
  });
  return failures;
}

/** The texts and controls that reach beyond the screen's sides. */
function cutOff(page: Page): Promise<string[]> {
  return page.evaluate(() =>
    [...document.querySelectorAll("h1, h2, p, dd, img, button, input")]
      .filter((element) => {
        const { left, right, width } = element.getBoundingClientRect();
        return width > 0 && (left < 0 || right > window.innerWidth);
      })
      .map((element) => element.outerHTML),
  );
}
