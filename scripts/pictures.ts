// Takes the README's pictures of the built application, with the examples of a fresh data folder.
import { mkdir } from "node:fs/promises";
import { resolve } from "node:path";
import type { Page } from "playwright-core";
import sharp from "sharp";
import { openDocument, openVexo, signIn } from "../e2e/openVexo.ts";

const FOLDER = "docs";
/**
 * The context in `visit` scales by 1.5, so this viewport gives a picture of 2160 × 1290 pixels.
 */
const desk = { width: 1440, height: 860 };
const phone = { width: 390, height: 780 };

const vexo = await openVexo([], resolve("dist"));
try {
  await mkdir(FOLDER, { recursive: true });
  // Each function's name becomes its file's name: `portal` is written to docs/portal.webp, so
  // renaming a function renames its picture. They run one after another.
  for (const take of [portal, designer, tasks, phones])
    await sharp(await take())
      .webp({ quality: 88 })
      .toFile(`${FOLDER}/${take.name}.webp`);
} finally {
  await vexo.end();
}

async function portal(): Promise<Buffer> {
  const page = await visit(desk);
  await page.getByRole("button", { name: "Load Latest" }).click();
  // The count of results shows that the search has answered; without this wait the picture could
  // show an unfinished list.
  await page.getByText(/^\d+ Results$/).waitFor();
  return shoot(page);
}

async function designer(): Promise<Buffer> {
  const page = await visit(desk, "designer@vexo.example");
  await page.getByRole("button", { name: "Administration" }).click();
  await page.getByRole("menuitem", { name: "Manage Templates" }).click();
  await page.getByRole("toolbar", { name: "Templates" }).getByLabel("Search").fill("Final Inspection");
  await page.keyboard.press("Enter");
  const template = page.getByRole("row", { name: "Final Inspection" });
  await template.getByRole("button", { name: "Template menu" }).click();
  await page.getByRole("menuitem", { name: "Edit", exact: true }).click();
  await page.getByRole("treegrid", { name: "Components" }).getByText("Supplier").first().click();
  return shoot(page);
}

async function tasks(): Promise<Buffer> {
  const page = await visit(desk);
  await page.getByRole("tab", { name: "Tasks" }).click();
  await page.getByRole("button", { name: "Scheduler" }).click();
  await page.locator(".timeline-line").first().waitFor();
  return shoot(page);
}

/** Three pages of an inspection, side by side. */
async function phones(): Promise<Buffer> {
  const page = await visit(phone);
  await openDocument(page, "FO-10231");
  const shots: Buffer[] = [];
  for (const caption of ["Order", "Findings", "Result"]) {
    // The button opens the menu in which the caption is then chosen, so it is clicked anew for
    // each page.
    await page.getByRole("navigation", { name: "Pages" }).locator(".page-button").click();
    await page.getByRole("menu").getByText(caption).click();
    shots.push(
      await sharp(await shoot(page))
        .ensureAlpha()
        .toBuffer(),
    );
  }
  // Each shot is 585 × 1170 pixels, so three with two gaps of 60 make 1875 × 1170. The gaps are
  // transparent, and PNG keeps that without loss until the loop above encodes WebP.
  return sharp(shots, { join: { across: shots.length, shim: 60, background: "#0000" } })
    .png()
    .toBuffer();
}

async function visit(viewport: typeof desk, user?: string): Promise<Page> {
  // A context of its own for each picture: no sign-in or stored setting carries over from the one
  // before.
  const device = await vexo.browser.newContext({ viewport, deviceScaleFactor: 1.5, baseURL: vexo.address });
  return signIn(device, user);
}

async function shoot(page: Page): Promise<Buffer> {
  // Takes the pointer off whatever was clicked last, so that no hover effect gets into the
  // picture.
  await page.mouse.move(0, 0);
  await page.waitForTimeout(6000); // pictures arrive, and notices leave
  return page.screenshot();
}
