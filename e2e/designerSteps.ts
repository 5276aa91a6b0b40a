/*
 * Steps that tests of the template designer share. Some return locators, which wait for nothing
 * until they are used, and others act on the page. The steps for an existing template expect the
 * list of templates to be open already, and those for properties expect the component in question
 * to be selected.
 */
import type { Locator, Page } from "playwright-core";
import { administrate, button, cell } from "./steps.ts";

/** Opens the designer on a new template. */
export async function newTemplate(page: Page, name: string): Promise<void> {
  await administrate(page, "Manage Templates");
  await page.getByRole("button", { name: "New Template" }).click();
  await page.getByLabel("Template Name").fill(name);
  await page.keyboard.press("Tab");
}

export async function openTemplateMenu(page: Page, name: string): Promise<void> {
  const search = page.getByRole("toolbar", { name: "Templates" }).getByLabel("Search");
  await search.fill(name);
  await search.press("Enter");
  await button(
    page.getByRole("grid", { name: "Templates" }).getByRole("row", { name }),
    "Template menu",
  ).click();
}

export async function chooseForTemplate(page: Page, name: string, entry: string): Promise<void> {
  await openTemplateMenu(page, name);
  // The entry has to match as a whole, as a longer one that contains the same word would match,
  // too.
  await page.getByRole("menuitem", { name: entry, exact: true }).click();
}

export async function openEditor(page: Page, editor: string, firstButton?: string): Promise<void> {
  await page.getByRole("button", { name: "Main Menu" }).click();
  await page.getByRole("menuitem", { name: editor }).click();
  await page.getByRole("dialog", { name: editor }).waitFor();
  // The button is looked for in the whole page, so the window is awaited first.
  if (firstButton) await page.getByRole("button", { name: firstButton }).click();
}

export function tool(page: Page, type: string): Locator {
  return page.getByRole("treegrid", { name: "Toolbox" }).getByText(type, { exact: true }).first();
}

export function property(page: Page, name: string): Locator {
  const rows = page.getByRole("grid", { name: "Properties" }).getByRole("row");
  // The name is compared within its own column, so a value that happens to read the same does not
  // pick the wrong row.
  return cell(
    rows.filter({ has: page.locator('[data-column="displayName"]').getByText(name, { exact: true }) }),
    "value",
  );
}

export async function pick(page: Page, name: string, choice: string): Promise<void> {
  await property(page, name).click();
  await page.getByRole("option", { name: choice }).click();
}

/** Places are measured from the corners of the two elements. */
export async function drag(
  page: Page,
  from: Locator,
  to: Locator,
  drop = { x: 10, y: 10 },
  hold = { x: 10, y: 10 },
): Promise<void> {
  await from.hover({ position: hold });
  // Measured after the hover, which may have scrolled the page. With the target's corner at (200,
  // 100), a drop of { x: 56, y: 56 } ends at (256, 156).
  const { x, y } = (await to.boundingBox())!;
  await page.mouse.down();
  // Several moves on the way, as code that follows a drag may need more than one jump to the end.
  await page.mouse.move(x + drop.x, y + drop.y, { steps: 4 });
  await page.mouse.up();
}
