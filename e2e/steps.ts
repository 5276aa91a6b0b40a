import type { Locator, Page, Response } from "playwright-core";
import { expect } from "vitest";

export function button(within: Page | Locator, name: string): Locator {
  return within.getByRole("button", { name, exact: true });
}

/** What the server says to a question of the page. It is asked again: browsers may not keep what the page reads in parts. */
export async function answerTo(page: Page, question: Response) {
  return (await page.request.get(question.url())).json();
}

/** Presses the button of this name in the topmost window. */
export function press(page: Page, name: string | RegExp): Promise<void> {
  return page.getByRole("button", { name, exact: true }).last().click();
}

/** Picks an entry of the open list. */
export function pick(page: Page, name: string): Promise<void> {
  return page.getByRole("option", { name, exact: true }).click();
}

/** Waits until no cell of a grid is marked as changed. */
export function saved(page: Page): Promise<void> {
  return expect.poll(() => page.locator(".grid-cell.dirty").count()).toBe(0);
}

export function cell(around: Locator, column: string): Locator {
  return around.locator(`[data-column="${column}"]`);
}

/** The portal's list of the server's documents. */
export function documents(page: Page): Locator {
  return page.getByRole("treegrid", { name: "Documents" });
}

/** Opens a button's menu, and follows its entries. */
export async function choose(page: Page, menu: string, ...entries: string[]): Promise<void> {
  await button(page, menu).first().click();
  for (const name of entries) await page.getByRole("menuitem", { name, exact: true }).click();
}

export function administrate(page: Page, entry: string): Promise<void> {
  return choose(page, "Administration", entry);
}

/** Closes the topmost window. */
export function close(page: Page): Promise<void> {
  return page.getByRole("dialog").last().getByRole("button", { name: "Close" }).click();
}

/** Edits a cell of a grid. */
export async function typeInto(page: Page, target: Locator, text: string, end = "Enter"): Promise<void> {
  await target.click();
  await target.locator("input, textarea").fill(text);
  await page.keyboard.press(end);
}

/** A message in the open channel of the chat. */
export function bubble(page: Page, text: string): Locator {
  return page.getByRole("grid", { name: "Messages", exact: true }).getByText(text, { exact: true });
}

export function messageBox(page: Page): Locator {
  return page.getByRole("textbox", { name: "Your message" });
}

export async function write(page: Page, text: string): Promise<void> {
  await messageBox(page).fill(text);
  await messageBox(page).press("Enter");
}
