import { afterAll, beforeAll, expect, test } from "vitest";
import { expectAccessible } from "./accessibility.ts";
import { newDocument, openDocument, openVexo, signIn, type Vexo } from "./openVexo.ts";

let vexo: Vexo;

beforeAll(async () => {
  vexo = await openVexo();
});
afterAll(() => vexo.end());

test("the start page and its sign-in", async () => {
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
  await openDocument(page, "FO-10231");
  await page.getByRole("button", { name: "More Options" }).click();
  await expectAccessible(page);
  await page.getByRole("menuitem", { name: "Attachments" }).click();
  await page.getByLabel("Browse").waitFor();
  await expectAccessible(page);
});

test("the keyboard goes on where it was, after a document, related documents and notifications", async () => {
  const page = await signIn(await vexo.newDevice());
  await page.getByRole("button", { name: "Load Latest" }).press("Enter");
  const activeRow = (list: string) =>
    page.getByRole("treegrid", { name: list, exact: true }).evaluate((element) => {
      const cell = document.getElementById(element.getAttribute("aria-activedescendant") ?? "");
      return element === document.activeElement && cell?.closest("[role=row]")?.textContent;
    });
  await expect.poll(() => activeRow("Documents")).toBeTruthy();
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await page.getByRole("button", { name: "Exit" }).press("Enter");
  await expect.poll(() => activeRow("Documents")).toContain("LR-2417");

  await page.keyboard.press("ArrowUp");
  await expect.poll(() => activeRow("Documents")).not.toContain("LR-2417");
  // Which of the examples is the latest depends on the hour.
  const [name] = /FO-10244|Bræ Parka/.exec(String(await activeRow("Documents"))) ?? [];
  await page.keyboard.press("ArrowRight");
  await expect.poll(() => activeRow("Related documents")).toContain(name);
  await page.keyboard.press("Control+Home");
  await page.keyboard.press("ArrowLeft");
  await expect.poll(() => activeRow("Documents")).toContain(name);

  const bell = page.getByRole("button", { name: "Notifications" });
  const clickAsSafari = () => bell.dispatchEvent("click"); // the button doesn't get the focus
  for (const open of [clickAsSafari, () => bell.press("Enter")]) {
    await open();
    await page.getByRole("button", { name: "Dismiss All" }).press("Escape");
    await expect.poll(() => bell.evaluate((button) => button === document.activeElement)).toBe(true);
  }
});

test("every page of a new inspection", async () => {
  const page = await signIn(await vexo.newDevice());
  await newDocument(page, "Final Inspection", "Standard");
  const next = page.getByRole("navigation", { name: "Pages" }).getByRole("button", { name: "Next" });
  await next.waitFor();
  await expectAccessible(page);
  while (await next.isEnabled()) {
    await next.click();
    await expectAccessible(page);
  }
});
