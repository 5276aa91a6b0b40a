/*
 * Follows partners from an invitation to a working account, by hand in the first test and from a
 * pasted table in the second. The helpers `combo`, `textbox` and `row` look at whatever `page`
 * holds when they are called, so assigning another page moves them to another device or user. That
 * shared variable is also why the tests can't run at the same time.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { TestClient } from "../server/testing/TestClient.ts";
import { expectAccessible } from "./accessibility.ts";
import { newDocument, openVexo, PASSWORD, signIn, type Vexo } from "./openVexo.ts";
import { administrate, pick, press } from "./steps.ts";

let vexo: Vexo;
let page: Page;

beforeAll(async () => {
  vexo = await openVexo();
});
afterAll(() => vexo.end());

const combo = (name: string) => page.getByRole("combobox", { name });
const textbox = (name: string) => page.getByRole("textbox", { name });
/**
 * Names match in part and without regard to case, so `row("Hòa Bình")` finds "Hòa Bình <Apparel>".
 * "Hòa Bin <Apparel>" doesn't match that row, which the count below relies on.
 */
const row = (name: string) => page.getByRole("dialog").getByRole("row", { name });

async function pickIn(label: string, option: string) {
  await combo(label).click();
  await pick(page, option);
}

/** As a designer does at another place. */
async function shareTemplate(name: string): Promise<void> {
  const designer = await TestClient.signedIn(vexo.address, "designer@vexo.example");
  const syncSettings = [{ shared: true }];
  const { templateId } = (await designer.post("template/", { name, syncSettings })).json;
  await designer.post(`template/publish/${templateId}`);
}

test("a partner is invited in three steps, once although the answer is lost and the name then corrected, and gets a label", async () => {
  // Signs in before the template is published and doesn't reload afterwards, so finding the
  // template later shows that open pages learn of it.
  const inspector = await signIn(await vexo.newDevice(), "inspector@vexo.example");
  page = await signIn(await vexo.newDevice());
  await administrate(page, "Manage Partners");
  await press(page, "Invite New Partner");
  // The angle brackets have to come back as plain text; were they taken for markup, the rows below
  // wouldn't be found by this name.
  await combo("Organization Name").fill("Hòa Bin <Apparel>");
  await textbox("Short Name").fill("HBA");
  await textbox("Address").fill("12 Tran Phu");
  await combo("Country").fill("viet");
  await pick(page, "VIET NAM");
  await pickIn("Category", "Factory");
  await pickIn("Tier", "Tier 1");
  await expectAccessible(page);
  await shareTemplate("Packing Check"); // pages that are open offer it
  await newDocument(inspector, "Packing Check");
  await press(page, "Select Templates");
  await pickIn("Select Templates", "Packing Check");
  await pickIn("Select Templates", "Final Inspection");
  await press(page, "Add users");
  await page.getByText("Input email").click();
  // Tab ends a cell and moves to the next: address, then name, then the choice that `pick` makes.
  for (const text of ["an@hoabinh.example", "An"]) {
    await page.keyboard.type(text);
    await page.keyboard.press("Tab");
  }
  await pick(page, "Factory QC");
  // The request is carried out by the server, then its answer is thrown away, so the partner
  // exists while the page believes the connection failed. `times: 1` lets the second "Share"
  // through untouched.
  await page.route("**/api/partner/", (route) => route.fetch().then(() => route.abort()), { times: 1 });
  await press(page, "Share");
  await page.getByText("No internet connection").waitFor();
  // Two steps back lead from the users over the templates to the details. What was chosen there is
  // still in place, so the way forward needs no new input.
  await press(page, "Back");
  await press(page, "Back");
  await combo("Organization Name").fill("Hòa Bình <Apparel>");
  await press(page, "Select Templates");
  await press(page, "Add users");
  await press(page, "Share");
  await page.getByText("Invite sent.").waitFor();

  await row("Hòa Bình <Apparel>").click();
  // The second "Share" has to correct the partner made by the first one. `count` doesn't wait, so
  // it comes after the click on the corrected row, when the list is known to be there.
  expect(await row("Hòa Bin <Apparel>").count()).toBe(0);
  // Typed but not saved: after closing and opening the details, the field must be empty again.
  await textbox("Code").fill("forgotten");
  await press(page, "Close details");
  await row("Hòa Bình").click();
  await expect.poll(() => textbox("Code").inputValue()).toBe("");
  await combo("Labels").fill("jackets");
  await page.keyboard.press("Enter");
  await expectAccessible(page);
  await press(page, "Save");
  await row("JACKETS").waitFor();
  await page.getByRole("dialog").getByRole("searchbox").fill("Hải Vân");
  // The comparison covers the order as well as the names, and is repeated until the search has
  // been answered.
  await expect
    .poll(() => page.getByRole("dialog").locator(".grid-row [data-column=shortName]").allTextContents())
    .toEqual(["Fjellheim", "Lotus", "Hải Vân"]);
});

test("a pasted table gives links, and a link opened on another device becomes an account with its billing", async () => {
  page = await signIn(await vexo.newDevice(), "service@vexo.example");
  await administrate(page, "Service Accounts");
  await press(page, "Create Account");
  await press(page, "Batch Import");
  // Tabs part the columns, and empty ones keep the later values in place: "Ull & Co", "Ull", two
  // empty, "norway", one empty, "Supplier", "2" and so on, twelve in all. The closing line break
  // lets two calls be joined into two rows.
  const line = (name: string) =>
    `${name} & Co\t${name}\t\t\tnorway\t\tSupplier\t2\t\tpost@${name}.example\tKari\tAdmin\n`;
  await textbox("Batch Import Partners").fill(line("Ull") + line("Dun"));
  await press(page, "OK");
  await press(page, "Yes");
  // A blank line parts the links, which come in the order of the rows, so `links[1]` belongs to
  // "Dun".
  const links = (await textbox("Tenant Invitations").inputValue()).split("\n\n");

  // A new device has no session, so the link leads to the sign-in first.
  page = await (await vexo.newDevice({ width: 1920, height: 800 })).newPage();
  await page.goto(links[1]);
  await page.getByLabel("Email").fill("service@vexo.example");
  await page.getByLabel("Password").fill(PASSWORD);
  await page.keyboard.press("Enter");
  await expect.poll(() => combo("Organization Name").inputValue()).toBe("Dun & Co");
  // The invitation has left the address bar by the time its details are shown.
  expect(page.url()).toBe(`${vexo.address}/`);
  for (const name of ["Select Templates", "Add users", "Share"]) await press(page, name);
  await row("Dun & Co").locator("[data-column=billingStart]").dblclick();
  await page.keyboard.type("31 Jan 2099");
  await page.keyboard.press("Enter");
  await press(page, "Load More Details");
  await row("Dun & Co").locator("[data-column=readWriteUserCount]").getByText("1").waitFor();
  // The start lies in the future, so the next billing date is the start itself.
  await expect
    .poll(() => row("Dun & Co").locator("[data-column=nextBillingDate]").textContent())
    .toBe("31 Jan 2099");
  await expectAccessible(page);
  await press(page, "Close");

  await administrate(page, "Account Settings");
  await page.getByRole("checkbox", { name: "Orvane" }).check();
  await expectAccessible(page);
  await press(page, "Save");
  await page.getByRole("dialog").waitFor({ state: "hidden" });
  await administrate(page, "Service Accounts");
  await row("Dun & Co").getByText("Dun & Co").click();
  await press(page, "Go To");
  // The button's name includes the current account, which shows that the switch has happened.
  await page.getByRole("button", { name: "User menu Dun & Co" }).waitFor();

  // Another user gets the tab as well, but finds the box that controls it disabled.
  page = await signIn(await vexo.newDevice());
  await page.getByRole("tab", { name: "Orvane" }).click();
  await administrate(page, "Account Settings");
  await expect.poll(() => page.getByRole("checkbox", { name: "Orvane" }).isDisabled()).toBe(true);
});
