/*
 * Follows one document through four browser contexts: an administrator prepares list, role and
 * user, a designer builds the template, the new user fills it in offline on a phone, and a partner
 * receives, discusses and exports it. The steps are functions that run in a fixed order, since
 * they build on what earlier ones left on the server and on the screen. Names such as "Carrier"
 * and "Mekong Cargo" tie them together: they are entered in one step and expected in another. The
 * exported PDF closes the circle by showing the numbers and the photo that the phone put in.
 */
import { readFile } from "node:fs/promises";
import type { Locator, Page } from "playwright-core";
import sharp from "sharp";
import { extractText } from "unpdf";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import {
  chooseForTemplate,
  drag,
  newTemplate,
  openEditor,
  openTemplateMenu,
  property,
  tool,
} from "./designerSteps.ts";
import { enterCredentials, newDocument, openVexo, PASSWORD, signIn, type Vexo } from "./openVexo.ts";
import { administrate, bubble, button, cell, choose, close, documents, typeInto, write } from "./steps.ts";

const NEW_USER = "ola@vexo.example";
/**
 * Follows from the default title "Receipt {Carrier}" set in `buildTemplate` and the carrier chosen
 * in `fillInOffline`; a change to either must be made here too.
 */
const TITLE = "Receipt Mekong Cargo";
/**
 * Fills the photo taken on the phone and is compared with the photo in the PDF at the end.
 */
const red = { r: 200, g: 30, b: 30 };

let vexo: Vexo;
beforeAll(async () => {
  vexo = await openVexo();
});
afterAll(() => vexo.end());

test("from a new list to the partner's PDF", { timeout: 360_000 }, async () => {
  // These two stay signed in throughout: whatever is made meanwhile must reach them.
  const admin = await signIn(await vexo.newDevice());
  const partner = await signIn(await vexo.newDevice(), "admin@partner.example");

  await makeList(admin);
  await makeRoleAndUser(admin);

  const designer = await signIn(await vexo.newDevice({ width: 1700, height: 1000 }), "designer@vexo.example");
  await buildTemplate(designer);
  await publishTemplate(designer);

  const phone = await followInvitation();
  await fillInOffline(phone);
  await submitWhenOnline(phone);

  await findByField(admin);
  await tag(admin);
  await makeTask(admin);
  await shareWithPartner(admin);

  await followNotification(partner);
  await chatAboutDocument(partner, admin);
  const pdf = await exportPdf(partner);
  const { text } = await extractText(new Uint8Array(pdf), { mergePages: true });
  // The total stands before the rows that it sums: 412.5 + 380.25 = 792.75. The `s` flag lets the
  // dots run across line breaks.
  expect(text).toMatch(/Carrier Mekong Cargo\s+Total 792\.75.*412\.5.*380\.25/s);
  // JPEG compression shifts colours slightly. A precision of -1 tolerates a difference below 5, so
  // a red of 200 may come back as 196 or 204.
  expect(await colorOfPhoto(pdf)).toEqual(Object.values(red).map((value) => expect.closeTo(value, -1)));
});

async function makeList(page: Page): Promise<void> {
  await administrate(page, "Manage Lists");
  await page.getByText("Suppliers").waitFor();
  await button(page, "Add List").click();
  // `enter` writes into whatever has the focus, so this relies on "Add List" having put the cursor
  // into the new list's name.
  await enter(page, "Carriers");
  await page.getByText("Input new item").click();
  for (const item of ["Polar Freight", "Mekong Cargo"]) await enter(page, item);
  await button(page, "Upload").click();
  await button(page, "Upload").waitFor({ state: "detached" });
  await close(page);
}

async function makeRoleAndUser(page: Page): Promise<void> {
  const roles = page.getByRole("dialog", { name: "Manage User Roles" });
  const users = page.getByRole("dialog", { name: "Manage Users" });
  // Cells marked as changed are still waiting to be saved, so the windows are closed only when
  // none is left.
  const saved = () => expect.poll(() => page.locator(".grid-cell.dirty").count()).toBe(0);
  await administrate(page, "Manage Users");
  await button(page, "Manage User Roles").click();
  await button(roles, "Add Role").click();
  // The new role has no name to be found by yet, so it is taken as the last row; from then on its
  // name identifies it.
  await typeInto(page, cell(roles.getByRole("row").last(), "name"), "Receiver");
  await select(page, cell(roles.getByRole("row", { name: "Receiver" }), "view"), "Own");
  await select(page, cell(roles.getByRole("row", { name: "Receiver" }), "create"), "All");
  await saved();
  await close(page);

  await button(users, "Add User").click();
  await enter(page, NEW_USER, "Tab");
  await enter(page, "Ola Berg");
  const user = users.getByRole("row", { name: "Ola Berg" });
  await select(page, cell(user, "userRoleIds"), "Receiver");
  // Clicking outside the cell leaves the role selection. The "Own" awaited next was set for the
  // role Receiver, not for this user, so it shows that the role's right has reached the user.
  await users.getByRole("heading").first().click();
  await cell(user, "view").getByText("Own").waitFor();
  await saved();
  await close(page);
}

async function buildTemplate(page: Page): Promise<void> {
  const canvas = page.locator(".form-body");
  const toolbox = page.getByRole("treegrid", { name: "Toolbox" });
  const tree = page.getByRole("treegrid", { name: "Components" });
  // A locator is resolved anew at each use, so this one constant stands for whichever window is
  // topmost at that moment.
  const dialog = page.getByRole("dialog").last();
  // Drops a component and waits for its properties to be shown. Without that wait, the `property`
  // calls that follow could write into the component added before.
  const add = async (type: string, source = tool(page, type), target = canvas, at = { x: 100, y: 700 }) => {
    await drag(page, source, target, at);
    await page.getByRole("heading", { name: `Properties of "${type}"` }).waitFor();
  };
  await newTemplate(page, "Goods Receipt");

  await add("List");
  await typeInto(page, property(page, "Label"), "Carrier");
  await property(page, "List").click();
  await dialog.getByText("Carriers").click();
  await add("Number");
  await typeInto(page, property(page, "Label"), "Total");
  await typeInto(page, property(page, "Decimal Precision"), "2");
  await add("Photo");
  await toolbox.evaluate((element) => element.scrollTo(0, element.scrollHeight));
  await toolbox.getByText("Grouping").waitFor();
  // The toolbox has been scrolled to its end first, to bring its later entries into view. Where
  // entries share a name, `last()` takes the later one.
  await add("Table", toolbox.getByText("Table", { exact: true }).last());
  await typeInto(page, property(page, "Title"), "Pallets");
  // The target is the table's grid instead of the form, which makes the number a column of
  // Pallets, addressed below as `Pallets.Weight`.
  await add("Number", toolbox.getByText("Number", { exact: true }).last(), canvas.getByRole("grid"), {
    x: 20,
    y: 15,
  });
  await typeInto(page, property(page, "Text"), "Weight");

  await button(page, "Toggle advanced data columns.").click();
  // The formula and the default title refer to components by these keys, so they have to be set
  // before either is written.
  for (const name of ["Carrier", "Total", "Photo", "Pallets", "Weight"])
    await typeInto(page, cell(tree.getByRole("row", { name }), "keyName"), name);
  // `findByField` later searches by this field.
  await cell(tree.getByRole("row", { name: "Carrier" }), "indexed").click();

  await openEditor(page, "Calculations", "Add Formula");
  await typeInto(page, cell(dialog, "display"), "{Total}");
  // Adds up the column over all rows: with 412.5 and 380.25 the field Total shows 792.75.
  await typeInto(page, cell(dialog, "formula"), "sum({Pallets.Weight})");
  await close(page);
  await openEditor(page, "Title and Thumbnail");
  await dialog.getByLabel("Default Title").fill("Receipt {Carrier}");
  await close(page);
  await button(page, "Exit").click();
}

async function publishTemplate(page: Page): Promise<void> {
  await button(page, "Upload").click();
  await button(page, "Upload").waitFor({ state: "detached" });
  await chooseForTemplate(page, "Goods Receipt", "Publish For New");
  await page.getByText("Template published.").waitFor();

  // Whether documents may go to partners is a raw setting, whose entry a capital A reveals.
  await openTemplateMenu(page, "Goods Receipt");
  await page.getByRole("menu").press("A");
  await page.getByRole("menuitem", { name: "Raw Settings" }).click();
  await select(page, page.getByRole("combobox", { name: "Settings" }), "Sync Settings");
  await page.getByRole("textbox", { name: "JSON", exact: true }).fill('[{ "shared": true }]');
  await button(page, "Save").click();
  await page.getByText("Saved.").waitFor();
  await page.context().close();
}

/** Returns the new user's phone, signed in and ready to lose its connection. */
async function followInvitation(): Promise<Page> {
  // The mail may not have arrived yet. Until it contains a link the callback yields undefined, and
  // it is called again for up to 20 seconds.
  const link = await vi.waitUntil(async () => (await vexo.mailTo(NEW_USER))?.match(/http\S+/)?.[0], 20_000);
  const viewport = { width: 390, height: 800 };
  // `tap()` works only in a context with `hasTouch`. No `baseURL` is needed to begin with, because
  // the mailed link is absolute.
  const page = await (await vexo.browser.newContext({ viewport, isMobile: true, hasTouch: true })).newPage();
  await page.goto(link);
  await page.getByPlaceholder("Input new password").fill(PASSWORD);
  await page.getByRole("checkbox", { name: "I agree" }).check();
  await button(page, "Submit").tap();
  await expect.poll(() => page.getByLabel("Email").inputValue()).toBe(NEW_USER);
  await enterCredentials(page, NEW_USER);
  // The phone can do without the server only when a service worker controls the page and the
  // list's items are stored on the device. Going offline before both hold would break the reload
  // in `fillInOffline`.
  await page.waitForFunction(() => navigator.serviceWorker.controller);
  await expect.poll(() => page.evaluate(readLists), { timeout: 60_000 }).toContain("Mekong Cargo");
  return page;
}

/** Runs in the page: all that the device has kept of lists. */
async function readLists(): Promise<string> {
  // Turns the events of a database request into a promise. It is defined inside because the
  // function is sent to the page as source text, where nothing else of this module exists.
  const answerOf = <T>(request: IDBRequest<T>) =>
    new Promise<T>((resolve, reject) => {
      request.onsuccess = () => resolve(request.result);
      request.onerror = () => reject(request.error);
    });
  const database = await answerOf(indexedDB.open("vexo1"));
  const lists = await answerOf(database.transaction("Lists").objectStore("Lists").getAll());
  // An open connection could hold up a later upgrade or deletion of the database by the
  // application.
  database.close();
  return JSON.stringify(lists);
}

async function fillInOffline(page: Page): Promise<void> {
  await page.context().setOffline(true);
  // Reloading without a connection makes the application start from what the device has kept, not
  // from what was still in memory.
  await page.reload();
  await newDocument(page, "Goods Receipt");
  await page.getByRole("combobox", { name: "Carrier" }).fill("Mek");
  await page.getByRole("option", { name: "Mekong Cargo" }).tap();

  // The table has a single column, so the cells count the rows: `nth(1)` is the second row's
  // weight and exists only after "Add Row".
  const weights = page.getByRole("grid", { name: "Pallets" }).getByRole("gridcell");
  await typeInto(page, weights.first(), "412.5");
  await button(page, "Add Row").tap();
  await typeInto(page, weights.nth(1), "380.25");
  await expect.poll(() => page.getByLabel("Total").inputValue()).toBe("792.75");

  const buffer = await sharp({ create: { width: 800, height: 600, channels: 3, background: red } })
    .jpeg()
    .toBuffer();
  // The wait has to begin before the tap, or the file chooser could open unnoticed.
  const [camera] = await Promise.all([page.waitForEvent("filechooser"), button(page, "Photo").tap()]);
  await camera.setFiles({ name: "pallet.jpg", mimeType: "image/jpeg", buffer });
  await page.locator(".form-body img").waitFor();
}

async function submitWhenOnline(page: Page): Promise<void> {
  const unsent = page.getByRole("grid", { name: "In Progress" }).getByRole("row", { name: TITLE });
  await button(page, "Submit").tap();
  await button(page, "Yes").tap();
  // Submitting offline leaves the document under "In Progress". Ticking it there selects it for
  // the second "Submit", once the connection is back.
  await unsent.getByRole("checkbox").tap();

  await page.context().setOffline(false);
  await button(page, "Submit").tap();
  await button(page, "Load Latest").tap();
  // The role shows one's own documents only.
  await expect
    .poll(() => documents(page).getByRole("row").allInnerTexts())
    .toEqual([expect.stringContaining(TITLE)]);
  await page.context().close();
}

async function findByField(page: Page): Promise<void> {
  await button(page, "Load Latest").click();
  await button(page, "Show filters").click();
  await select(page, page.getByLabel("Templates"), "Goods Receipt");
  await page.keyboard.press("Escape");
  // The search runs first with a carrier that no document has. Its "0 Results" shows that the
  // filter really excludes, so the later hit means something.
  const search = async (carrier: string) => {
    await button(page, "Field Search").click();
    const value = page.getByRole("dialog").getByRole("row", { name: "Carrier" }).getByRole("gridcell").last();
    await select(page, value, carrier);
    await button(page, "Apply Filters").click();
  };
  await search("Polar Freight");
  await page.getByText("0 Results").waitFor();
  await search("Mekong Cargo");
  await documents(page).getByText(TITLE).waitFor();
}

async function tag(page: Page): Promise<void> {
  await choose(page, "Document menu", "Tags");
  await page.getByRole("menuitemcheckbox", { name: "In Review" }).click();
  await documents(page).getByText("In Review").waitFor();
  // Pressed twice, because the tags were opened from within the document menu.
  await page.keyboard.press("Escape");
  await page.keyboard.press("Escape");
}

async function makeTask(page: Page): Promise<void> {
  // Playwright refuses to click when a locator matches several elements. The step therefore needs
  // the list still narrowed to one document by `findByField`.
  await documents(page).getByRole("checkbox").click();
  await choose(page, "New From Selected", "Create new task");
  await button(page, "Supplier Visit").click();
  await button(page, "Create Task").click();
  await page.getByLabel("Title*").fill("Weigh the pallets again");
  await button(page, "Create Task").click();
  await documents(page).locator("[data-part=tasks]").click();
  await page.getByRole("button", { name: "Weigh the pallets again" }).waitFor();
  await page.keyboard.press("Escape");
}

async function shareWithPartner(page: Page): Promise<void> {
  await choose(page, "Document menu", "Share To Partner");
  await select(page, page.getByRole("combobox", { name: "Partner", exact: true }), "Lotus Garment Works");
  await button(page, "Add").click();
  await button(page, "Confirm").click();
  await page.getByText("Successfully shared.").waitFor();
}

async function followNotification(page: Page): Promise<void> {
  await page.locator(".portal-inbox-tool").click();
  const notification = page.getByRole("row", { name: `${TITLE} Shared by Ingrid Solberg` });
  await notification.getByLabel("Show documents").click();
  await button(page, "Close").click();
  await documents(page).getByText(TITLE).click();
  // Opening the document checks that the partner receives its content, not merely its title in the
  // list.
  await expect.poll(() => page.getByLabel("Carrier").inputValue()).toBe("Mekong Cargo");
  await button(page, "Exit").click();
}

/**
 * Both sides write and wait for the other's message, so each direction is proved without a reload.
 * The partner has to begin, since the administrator enters through the chat icon of the document.
 */
async function chatAboutDocument(partner: Page, admin: Page): Promise<void> {
  await choose(partner, "Document menu", "Chat");
  await button(partner, "Yes").click();
  await write(partner, "One pallet was wet.");
  await documents(admin).locator("[data-part=chat]").click();
  await bubble(admin, "One pallet was wet.").waitFor();
  await write(admin, "We will weigh it again.");
  await bubble(partner, "We will weigh it again.").waitFor();
  await close(partner);
}

async function exportPdf(page: Page): Promise<Buffer> {
  await documents(page).getByRole("checkbox").click();
  await choose(page, "Actions", "Export", "Pdf");
  // The wait for the download starts before the click that causes it; `path()` then resolves only
  // when the file is complete.
  const [file] = await Promise.all([page.waitForEvent("download"), button(page, "Download").click()]);
  return readFile(await file.path());
}

/** A PDF holds a photo as the JPEG that it is. */
async function colorOfPhoto(pdf: Buffer): Promise<number[]> {
  // The image data begin right after the first "stream" line that follows the JPEG filter's name.
  // The slice runs on to the end of the file, as the decoder stops at the image's own end marker.
  // This takes the first JPEG in the file to be the photo.
  const jpeg = pdf.subarray(pdf.indexOf("stream\n", pdf.indexOf("/DCTDecode")) + "stream\n".length);
  // The mean of each channel, in the order red, green, blue, as in the constant it is compared
  // with.
  return (await sharp(jpeg).stats()).channels.map(({ mean }) => mean);
}

/**
 * Fills the field that has the focus, so the step before must have opened one. The final key
 * decides where the focus goes: `makeRoleAndUser` ends the address with Tab to write the name
 * next.
 */
async function enter(page: Page, text: string, end = "Enter"): Promise<void> {
  await page.locator("input:focus, textarea:focus").fill(text);
  await page.keyboard.press(end);
}

async function select(page: Page, field: Locator, option: string): Promise<void> {
  await field.click();
  await page.getByRole("option", { name: option, exact: true }).click();
}
