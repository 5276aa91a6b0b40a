/*
 * Drives the wizard in a browser page through the screens that open it, and checks what is shown
 * and what is posted. Lists and posts are answered by a stubbed fetch, so serve has to run before
 * a screen is drawn. The array it returns grows with each post, and tests poll it because sending
 * goes on after the click. The helpers find fields by their accessible names, as a user would.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { loaded } from "../../base/records/records";
import { Account } from "../../core/session/Account";
import { Template } from "../../data/templates/Template";
import { Templates } from "../../data/templates/Templates";
import { button } from "../../ui/testing/button";
import { drawScreen } from "../../ui/testing/draw";
import Invite from "../partners/Invite";
import TemplateSharing from "../partners/TemplateSharing";
import { adminScreens as screens } from "../screens";
import Tenants from "../service/Tenants";
import { cell, serveLists, typeInto } from "../testing";

/**
 * "Audit" is for factories only and "Test" for suppliers too, so changing the category from
 * factory to supplier has to drop the first and keep the second.
 */
const templates = [
  { id: "1", templateId: "t1", name: "Audit", syncSettings: [{ categories: ["factory"] }] },
  { id: "2", templateId: "t2", name: "Test", syncSettings: [{ categories: ["factory", "supplier"] }] },
];
const template = loaded(Template, templates[0]);
const lotus = { clientId: "c1", name: "Lotus", category: "factory" };
const closedPartner = { clientId: "c3", name: "Malhas", category: "factory", disabled: true };
/**
 * No template admits this category, so a passed template can't be shared with this partner.
 */
const lab = { clientId: "c4", name: "Prüflabor", category: "laboratory" };
const awaited = { clientId: "c5", name: "Nam", category: "factory", isAwaited: true };
/**
 * The two lists differ on purpose: "Hải Vân" is known only to the list of clients, while the
 * closed and the awaited partner are only in the list of partners.
 */
const lists = {
  "partner/list/": [lotus, closedPartner, lab, awaited],
  "admin/client/": [lotus, { clientId: "c2", name: "Hải Vân", category: "supplier" }],
  "account/role/": [{ roleId: "r1", name: "Auditor", templateIds: ["t1"], syncInject: true }],
};

// The login is stubbed, so no session is needed. The wide viewport leaves room for the window and
// its open lists.
beforeEach(async () => {
  await page.viewport(1280, 800);
  vi.spyOn(Account, "ensureLogin").mockResolvedValue();
  vi.spyOn(Account, "getUser").mockReturnValue({ serviceLevel: 1 } as never);
  Templates.loadData(templates);
  // Templates are held outside the screens and would otherwise last into the next test.
  onTestFinished(() => Templates.reset());
});

/** Returns what is posted. The first requests fail with these statuses; 0 is a lost connection. */
function serve(...failures: number[]): Record<string, unknown>[] {
  serveLists(lists);
  // The present fetch is taken after serveLists has run, so that requests other than posts still
  // get the lists.
  const [answerList, posted] = [globalThis.fetch, [] as Record<string, unknown>[]];
  vi.stubGlobal("fetch", async (address: string, init: RequestInit) => {
    if (init.method !== "POST") return answerList(address, init);
    // Recorded before the answer is chosen, so failed attempts count as well.
    posted.push(JSON.parse(String(init.body)));
    // Each post uses up one status; when none are left, the answer is 200.
    const status = failures.shift() ?? 200;
    // A rejected promise with a TypeError is how fetch itself reports a lost connection.
    if (!status) throw new TypeError("No connection");
    // The answer repeats what was sent and adds the clientId, without which the wizard's request
    // wouldn't accept it.
    return Response.json({ ...posted.at(-1), clientId: "new" }, { status });
  });
  return posted;
}

const combo = (name: string) => page.getByRole("combobox", { name });
const textbox = (name: string) => page.getByRole("textbox", { name });
/**
 * Exact, so that a short name such as "Nam" doesn't match a longer one that contains it.
 */
const option = (name: string) => page.getByRole("option", { name, exact: true });
const shows = (text: string) => expect.element(page.getByText(text)).toBeVisible();

async function pick(label: string, name: string) {
  await combo(label).click();
  await option(name).click();
}

/**
 * Types the first three letters in lower case, "lot" for "Lotus", and picks from the list that
 * this leaves.
 */
async function pickExisting(name = "Lotus") {
  await combo("Organization Name").fill(name.slice(0, 3).toLowerCase());
  await option(name).click();
}

/**
 * Fills the first step for a new organization. The spaces around the name are there to be trimmed:
 * the posted name is expected to be "Acme".
 */
async function describe(category: string) {
  await combo("Organization Name").fill(" Acme ");
  await textbox("Short Name").fill("AC");
  await textbox("Address").fill("Main Street");
  await combo("Country").fill("GERMANY");
  await option("GERMANY").click();
  await pick("Category", category);
  await pick("Tier", "Tier 2");
}

test("a user needs a role, and loses those of templates that the category no longer admits", async () => {
  // The first attempt fails, so the wizard stays open and the test can go back and change the
  // category.
  const posted = serve(503);
  const { closed } = drawScreen(Invite, {}, { screens });
  await pickExisting();
  await shows("Partner exists already.");
  await expect.element(button("Select Templates")).toBeDisabled();
  await describe("Factory");
  await button("Select Templates").click();
  // On this screen a template has to be picked before the users can be reached.
  await expect.element(button("Add users")).toBeDisabled();
  await pick("Select Templates", "Test");
  await option("Audit").click();
  await button("Add users").click();
  await typeInto(1, "email", "ann@acme.example");
  await typeInto(1, "name", "Ann");
  // Sharing is tried without a role first, and must be stopped before anything is posted.
  await button("Share").click();
  await shows("Incomplete user information.");
  await cell(1, "roles").click();
  for (const role of ["Admin", "Auditor"]) await option(role).click();
  await button("Share").click();
  await expect
    .poll(() => posted[0])
    .toMatchObject({
      name: "Acme",
      tier: 2,
      originTemplateIds: ["t1", "t2"],
      users: [{ name: "Ann", roles: ["Admin"], originTemplatesRoleIds: ["r1"] }],
    });

  // Two steps back, from the users over the templates to the category.
  await button("Back").click();
  await button("Back").click();
  await pick("Category", "Supplier");
  for (const name of ["Select Templates", "Add users", "Share"]) await button(name).click();
  // For a supplier "t1" goes, and with it the role "r1" that came through it, although the user
  // was given that role before.
  expect(await closed).toMatchObject({ originTemplateIds: ["t2"], users: [{ originTemplatesRoleIds: [] }] });
});

test("a passed template skips its step in both directions, and an existing partner gets no users", async () => {
  const posted = serve();
  drawScreen(TemplateSharing, { template }, { screens });
  await describe("Supplier");
  // The passed template stands in for the second step, so the first one leads directly to the
  // users.
  await button("Add users").click();
  await shows('Template is not configured for partner category "supplier".');
  await pick("Category", "Factory");
  await button("Add users").click();
  // This user is entered for the new organization and must be gone once an existing partner is
  // chosen: the post below has no users.
  await typeInto(1, "email", "ann@acme.example");
  // One step back is enough here, because the template step is skipped in this direction too.
  await button("Back").click();
  await pickExisting("Malhas");
  await shows("This partner's account has been closed.");
  await pickExisting("Prüflabor");
  await button("Add users").click();
  await shows('Template is not configured for partner category "laboratory".');
  await pickExisting();
  await expect.element(textbox("Address")).toBeDisabled();
  await button("Add users").click();
  await button("Share").click();
  await shows("Sent.");
  // For an existing partner the name that is sent is its id, and its readable name goes
  // separately.
  expect(posted).toMatchObject([
    { name: "c1", existingTenantId: "c1", existingTenantName: "Lotus", originTemplateIds: ["t1"], users: [] },
  ]);
});

test("a partner to whom nobody has come yet gets other users", async () => {
  const posted = serve();
  drawScreen(Invite, {}, { screens });
  await combo("Organization Name").fill("Nam"); // as somebody does who begins anew
  await expect.element(textbox("Short Name")).toBeDisabled();
  // Measured while the list is open, since leaving the field comes next.
  const [name, list] = [combo("Organization Name"), option("Nam")].map((each) =>
    each.element().getBoundingClientRect(),
  );
  expect(list.top, "the open list leaves the name in sight").toBeGreaterThanOrEqual(name.bottom);
  // Nothing is picked from the list: leaving the field with the full name typed in has to choose
  // the partner.
  await userEvent.tab();
  await shows("Nobody has signed in there yet.");
  await button("Select Templates").click();
  await pick("Select Templates", "Test");
  await button("Add users").click();
  await typeInto(1, "email", "ann@nam.example");
  await typeInto(1, "name", "Ann");
  await cell(1, "roles").click();
  await option("Admin").click();
  await button("Share").click();
  const users = [{ email: "ann@nam.example", roles: ["Admin"] }];
  await expect.poll(() => posted[0]).toMatchObject({ existingTenantId: "c5", users });
});

test("the keyboard goes on with the users, and what was entered is given up only after a question", async () => {
  serve();
  const { closed } = drawScreen(TemplateSharing, { template }, { screens });
  await describe("Factory");
  // The button is pressed by key and not by mouse, to see that the focus moves on to the grid when
  // the step changes.
  button("Add users").element().focus();
  await userEvent.keyboard("{Enter}");
  const users = page.getByRole("grid", { name: "Users" });
  await expect.element(users).toHaveFocus();
  await userEvent.keyboard("{Escape}");
  // Declining must leave the wizard open and return the focus to where it was; only the second
  // question is answered with yes.
  await button("No").click();
  await expect.element(users).toHaveFocus();
  await userEvent.keyboard("{Escape}");
  await button("Yes").click();
  // Settles only when the screen has closed, so a window that stays open makes the test time out.
  await closed;
});

test("a link fills a new account; only a refusal of this name switches the check for namesakes off", async () => {
  // In turn a lost connection, a refusal of another kind, and two conflicts: one for "Acme", one
  // for "Acme Two". The fifth post succeeds.
  const posted = serve(0, 403, 409, 409);
  // This role id is in no list. It has to be shown as it is and sent on unchanged.
  const users = [{ email: "a@acme.example", name: "Ann", roles: [], originTemplatesRoleIds: ["unknown"] }];
  const link = { name: "Acme", shortName: "AC", country: "GERMANY", category: "supplier", users };
  drawScreen(
    Tenants,
    { createAccount: { ...link, originTenantId: "c1", ignoreSimilarTenants: true } },
    { screens },
  );
  await shows("Partner of Lotus");
  for (const name of ["Select Templates", "Add users"]) await button(name).click();
  await shows("unknown");
  // Waits for the post to arrive before going on, so that the attempts meet the prepared statuses
  // in order.
  const share = async (count: number) => {
    await button("Share").click();
    await expect.poll(() => posted.length).toBe(count);
  };
  for (const count of [1, 2, 3]) await share(count);
  for (const name of ["Back", "Back"]) await button(name).click();
  // A new name brings the check back: the conflict over "Acme" must not switch it off for "Acme
  // Two".
  await combo("Organization Name").fill("Acme Two");
  for (const name of ["Select Templates", "Add users"]) await button(name).click();
  for (const count of [4, 5]) await share(count);
  await expect.element(page.getByRole("gridcell", { name: "Acme Two" })).toBeVisible();
  // The first value is false although the link asks for true. The fourth is false because the name
  // is new, and the fifth is true because that very name was refused.
  expect(posted.map((sent) => sent.ignoreSimilarTenants)).toEqual([false, false, false, false, true]);
  expect(posted[4]).toMatchObject({ users, originTenantId: "c1" });
});

test("a link that names an organization by its id has chosen it already", async () => {
  const posted = serve();
  // The link's name is the id "c2", which the wizard has to resolve to "Hải Vân" without anything
  // being typed.
  drawScreen(Tenants, { createAccount: { name: "c2", originTenantId: "c1" } }, { screens });
  await shows("Partner of Lotus");
  await expect.element(combo("Organization Name")).toHaveValue("Hải Vân");
  // No template is picked on the way: opened from this screen, the wizard lets the step pass
  // without one.
  for (const name of ["Select Templates", "Add users", "Share"]) await button(name).click();
  await expect.poll(() => posted[0]).toMatchObject({ existingTenantId: "c2", originTenantId: "c1" });
});

test("a search that leaves one account selects it, and the batch import still knows the others", async () => {
  serve();
  drawScreen(Tenants, {}, { screens });
  await shows("Lotus");
  // Only "Hải Vân" is left in sight, and the enabled button shows that it has become selected.
  // "Lotus" is now hidden by the search.
  await page.getByLabelText("Search").fill("hải");
  await expect.element(button("Go To")).toBeEnabled();
  for (const name of ["Create Account", "Batch Import"]) await button(name).click();
  // One name and eleven tabs make twelve cells, the least that the import reads as a record. The
  // name is checked against existing partners before the empty cells are.
  await textbox("Batch Import Partners").fill(`Lotus${"\t".repeat(11)}`);
  await button("OK").click();
  await shows('Partner "Lotus" exists already.');
});
