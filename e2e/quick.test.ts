/*
 * Types without waiting, right after presses that open a document or a window, and checks that the
 * text is in the field it was meant for. `type` sends keys at a steady pace while the tests slow
 * the page through CPU throttling or ask `vexo.order` for a delay on form requests, so keys arrive
 * while something is still loading. The tests share one running application and the template from
 * `beforeAll`, and sign in on devices of their own. Results are read from the inputs, and in the
 * first test from the server too.
 */
import type { Locator, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { TestClient } from "../server/testing/TestClient.ts";
import { Const } from "../src/base/reference/Const.ts";
import { rebuildDataSchema } from "../src/base/templates/rebuildDataSchema.ts";
import { control, field, page as pageOf } from "./everyControl.ts";
import { openDocument, openVexo, signIn, type Vexo } from "./openVexo.ts";
import { administrate, button, choose, press } from "./steps.ts";

/**
 * The key is the label as well, so the tests can find a field by its key.
 */
const text = (key: string) => field("textfield", key, { fieldLabel: key });
/** Wherever a document is opened, there is something to tick by then. */
const ticks = Array.from({ length: 20 }, (_, at) =>
  field("checkbox", `tick${at}`, { boxLabel: "No defect ".repeat(20) }),
);
/**
 * It starts without rows, so the Add button makes the first one, and what is typed there is held
 * as `findings.0.defect`.
 */
const findings = field("dynamicpanel", "findings", {
  rows: 0,
  items: [control("container", { items: [text("defect")] })],
});
const lines = field("table", "lines", {
  title: "Lines",
  toolbar: true,
  columns: [field("gridcol", "article", { text: "Article" })],
});
/**
 * The title is made from the order number, which is how the tests find a document again in the
 * lists. The ticks stand on the first page, where a stray press would land after opening.
 */
const template = {
  name: "Goods in",
  published: true,
  hidden: false,
  titleTpl: "{order}",
  pages: [
    pageOf("Order", [text("order"), text("style"), ...ticks]),
    pageOf("Findings", [text("remark"), control("addbutton", { destination: "findings" }), findings, lines]),
  ],
};

let vexo: Vexo;
let admin: TestClient;
let templateId: string;

/**
 * The schema is derived from the draft and spread last, so it wins over fields of the same name.
 * `admin` has to be signed in before this is called.
 */
async function addTemplate(draft: typeof template & { mergeTemplates?: object[] }): Promise<string> {
  return (await admin.post("template/", { ...draft, ...rebuildDataSchema(draft) })).json.templateId;
}

/**
 * The title is also the value of the field that the template makes its title from, so the two
 * agree.
 */
async function addDocument(of: string, title: string, key: string): Promise<void> {
  await admin.post("form/", { templateId: of, title, files: [], data: [{ k: key, v: title }] });
}

beforeAll(async () => {
  vexo = await openVexo();
  admin = await TestClient.signedIn(vexo.address);
  templateId = await addTemplate(template);
});
afterAll(() => vexo.end());

/** Types as people do who don't wait for what they have just pressed. */
async function type(page: Page, text: string): Promise<void> {
  // The tab character stands for the Tab key, so one text can fill two fields: "FO-41001\tCoat"
  // fills order and then style.
  for (const key of text) await page.keyboard.press(key === "\t" ? "Tab" : key, { delay: 40 });
}

/**
 * Takes the first document that the search finds, so the title has to be one that no other test
 * uses.
 */
async function heldBy(title: string): Promise<Record<string, unknown>> {
  const { forms } = (await admin.get(`form/?search=${title}`)).json;
  const { data } = (await admin.get(`form/${forms[0].formId}`)).json;
  return Object.fromEntries(data.map(({ k, v }: { k: string; v: unknown }) => [k, v]));
}

test.each([1, 4])(
  "what is typed right after a press is where it was meant to be, and nowhere else (%i times as slow)",
  { timeout: 180_000 },
  async (rate) => {
    const page = await signIn(await vexo.newDevice());
    // Both runs work in the same application. With the rate in the number they get FO-41001 and
    // FO-41004, and `heldBy` finds the right document.
    const order = `FO-4100${rate}`;
    const line = await page.context().newCDPSession(page);
    await line.send("Emulation.setCPUThrottlingRate", { rate });
    // The same label can occur more than once on the page; the field opened latest is taken to be
    // the last.
    const holds = (label: string, value: string) =>
      expect.poll(() => page.getByLabel(label, { exact: true }).last().inputValue()).toBe(value);
    const submit = async () => {
      await press(page, "Submit");
      await press(page, "Yes");
      await page.getByLabel("Search documents").waitFor();
    };

    await press(page, "New");
    await page.getByRole("menuitem", { name: "Create new form" }).click();
    await type(page, "goods in");
    await holds("Search", "goods in");
    await page.keyboard.press("Enter");
    await type(page, `${order}\tCoat`);
    await holds("order", order);
    await holds("style", "Coat");

    // The button bears the name of the current page and opens the menu of pages. No field is
    // pressed after the switch, so the text has to go to the first field of Findings by itself.
    await button(page, "Order").click();
    await page.getByRole("menuitemcheckbox", { name: "Findings" }).click();
    await type(page, "In a hurry");
    await holds("remark", "In a hurry");
    await press(page, "Add");
    await type(page, "Hole");
    await holds("defect", "Hole");
    await press(page, "Add Row");
    await type(page, "Shirt");
    await page.keyboard.press("Enter");

    // The document is left without being submitted, and is then opened again from the device's own
    // list. The text " B" has to follow what the field already holds, which gives "FO-41001 B".
    await press(page, "Exit");
    await press(page, "Work Offline");
    await page.getByRole("grid", { name: "In Progress" }).getByText(order).dblclick();
    await type(page, " B");
    await holds("order", `${order} B`);
    await submit();

    await openDocument(page, order);
    await press(page, "Edit");
    await type(page, "2");
    await holds("order", `${order} B2`);
    await submit();

    await button(page, "Document menu").click();
    await vexo.order({ path: "form/*", delay: 150 });
    await page.getByRole("menuitem", { name: "Edit", exact: true }).click();
    // The Tab is part of the test: if it were lost while the document loads, the text would end up
    // in order instead of style. Here the new text replaces "Coat", whereas the earlier ones were
    // added to the order number.
    await type(page, "\tParka, red");
    await holds("style", "Parka, red");
    await submit();
    // `toEqual` allows no further keys, so a stray character or tick in another field fails here.
    // The row from Add Row is expected at index 1, with nothing held at index 0.
    expect(await heldBy(order)).toEqual({
      order: `${order} B2`,
      style: "Parka, red",
      remark: "In a hurry",
      "findings.0.defect": "Hole",
      "lines.1.article": "Shirt",
    });
  },
);

test("what is typed right after a document is made of another one, or pasted into, is all in its first field", async () => {
  const action = Const.MERGE_ACTION_CREATE_AS_CHILD | Const.MERGE_ACTION_POPULATE;
  const visitId = await addTemplate({
    ...template,
    name: "Visit",
    titleTpl: "{visit}",
    pages: [pageOf("Visit", [text("visit"), control("mergeform", { text: "Take In" })])],
    mergeTemplates: [{ targetId: "in", templateId, name: "Take In", action, skipDefaultData: true }],
  });
  // Both titles contain "Porto", so a single search brings up the two documents that the ways
  // below need.
  await addDocument(visitId, "Visit to Porto", "visit");
  await addDocument(templateId, "Goods of Porto", "order");
  const page = await signIn(await vexo.newDevice());
  const openMenu = async (title: string) => {
    const row = page.getByRole("treegrid", { name: "Documents" }).getByRole("row").filter({ hasText: title });
    await button(row, "Document menu").click();
  };
  const entry = (name: string) => page.getByRole("menuitem", { name, exact: true });
  // The names serve as messages when a way fails. The first two ways make a new document, while
  // the third pastes into one that exists.
  const ways = {
    async "its menu"() {
      await openMenu("Visit to Porto");
      await entry("New").hover();
      await entry("Create new form").click();
    },
    async "a button in it"() {
      await page.getByText("Visit to Porto").click();
      await press(page, "Take In");
    },
    async "its copy"() {
      await openMenu("Visit to Porto");
      await entry("Copy To Clipboard").click();
      await openMenu("Goods of Porto");
      await entry("Edit & Paste From Clipboard").click();
    },
  };
  for (const [way, go] of Object.entries(ways)) {
    await page.getByRole("tab", { name: "Portal", exact: true }).click();
    await page.getByLabel("Search documents").fill("Porto");
    await page.keyboard.press("Enter");
    await page.getByText("Goods of Porto").waitFor();
    // The delay is ordered after the search has been answered, so that it is there for the
    // requests that `go` sets off.
    await vexo.order({ path: "form/*", delay: 300 });
    await go();
    await type(page, " FO-50001");
    const order = page.getByLabel("order", { exact: true });
    // A new document has an empty order field, and the one pasted into still holds its number,
    // hence the optional beginning. The leading space is typed first, so its absence would show
    // that the first key was lost.
    await expect.poll(() => order.inputValue(), { message: way }).toMatch(/^(Goods of Porto)? FO-50001$/);
    await press(page, "Exit");
  }
});

/**
 * Each entry ends with the press that asks for the window and doesn't wait for the window itself,
 * because the test types straight after it.
 */
const firstFields: [field: string, open: (page: Page) => Promise<unknown>][] = [
  ["Search", (page) => choose(page, "New", "Create new form")],
  ["Search", (page) => choose(page, "New", "Create new task")],
  ...["Manage Users", "Manage Partners", "Manage Lists", "Manage Tags"].map(
    (name): (typeof firstFields)[number] => ["Search", (page) => administrate(page, name)],
  ),
  [
    "Organization Name",
    async (page) => {
      await administrate(page, "Manage Partners");
      await press(page, "Invite New Partner");
    },
  ],
  [
    "To",
    async (page) => {
      await page.getByRole("treegrid", { name: "Documents" }).getByRole("checkbox").first().click();
      await choose(page, "Actions", "Email Pdf");
    },
  ],
  [
    "Add Users",
    async (page) => {
      await press(page, "Chat");
      await press(page, "Direct Messages");
      await press(page, "Create");
    },
  ],
  [
    "Source Key",
    async (page) => {
      await administrate(page, "Manage Relationships");
      await page.getByRole("region", { name: "From this Template" }).getByText("Supplier Audit").click();
      await page.getByRole("region", { name: "To this Template" }).getByText("Inspect an Order").click();
      await press(page, "Field Mappings");
      await press(page, "Add Field Mapping");
    },
  ],
  [
    "Template Name",
    async (page) => {
      await administrate(page, "Manage Templates");
      await press(page, "New Template");
    },
  ],
];

test("what is typed right after a window is asked for is in its first field", async () => {
  const device = await vexo.newDevice();
  await signIn(device);
  for (const [field, open] of firstFields) {
    const page = await device.newPage();
    await page.goto("/");
    await press(page, "Load Latest");
    // The list is loaded at full speed; the throttling that follows is meant for the opening of
    // the window.
    await page.getByRole("treegrid", { name: "Documents" }).getByRole("row").first().waitFor();
    const line = await page.context().newCDPSession(page);
    await line.send("Emulation.setCPUThrottlingRate", { rate: 4 });
    await open(page);
    await type(page, "Ann");
    // "Search" also matches the label "Search documents" behind the window, so the last match is
    // taken.
    const first = page.getByLabel(field).last();
    // Several entries share the label "Search", so the message is the source of the opening
    // function, which tells them apart.
    await expect.poll(() => first.inputValue(), { message: String(open) }).toBe("Ann");
    await page.close();
  }
}, 300_000);

test("the second press of a double one enters nothing in the document that the first has opened", async () => {
  const page = await signIn(await vexo.newDevice());
  const pressTwice = async (target: Locator) => {
    // Measured before the first press, since the target may be gone once the document is open.
    const { x, y } = (await target.boundingBox())!;
    await page.mouse.click(x + 9, y + 9);
    await page.getByText("No defect").first().waitFor();
    // The pointer hasn't moved, so the second press falls on whatever the document now shows
    // there. With a click count of 2 the browser treats it as the rest of a double click.
    await page.mouse.down({ clickCount: 2 });
    await page.mouse.up({ clickCount: 2 });
    expect(await page.locator("input:checked").count()).toBe(0);
    await type(page, "FO-1");
  };
  await press(page, "New");
  await page.getByRole("menuitem", { name: "Create new form" }).click();
  await page.getByRole("dialog").getByRole("searchbox").fill("goods in");
  await page.getByRole("dialog").getByText("Goods in", { exact: true }).click();
  await pressTwice(button(page, "Create Goods in"));
  await press(page, "Exit");
  await press(page, "Work Offline");
  await pressTwice(page.getByRole("grid", { name: "In Progress" }).getByText("FO-1"));
  // The first call typed FO-1 into the new document and the second one added FO-1 after opening it
  // again.
  await expect.poll(() => page.getByLabel("order", { exact: true }).inputValue()).toBe("FO-1FO-1");
});

test("whoever presses another field while a document is still loading doesn't type into the first one", async () => {
  await addDocument(templateId, "FO-2", "order");
  const page = await signIn(await vexo.newDevice());
  await openDocument(page, "FO-2");
  // The place is measured while the document is still shown for reading, because the press has to
  // come during loading.
  const { x, y } = (await page.getByLabel("style", { exact: true }).boundingBox())!;
  await vexo.order({ path: "form/*", delay: 500 });
  await press(page, "Edit");
  await page.getByText("Loading...").waitFor();
  await page.mouse.click(x + 9, y + 9);
  // These 48 characters at 40 ms take about 1.9 s, well over the delay of 500 ms, so the typing
  // starts during loading and goes on after it.
  await type(page, "Fjell Fleece, 750 g, with a hood and two pockets");
  await expect.poll(() => page.getByLabel("order", { exact: true }).isEditable()).toBe(true);
  const held = ["order", "style"].map((label) => page.getByLabel(label, { exact: true }).inputValue());
  // The text isn't expected in style either: a press made during loading puts it nowhere.
  expect(await Promise.all(held)).toEqual(["FO-2", ""]);
});
