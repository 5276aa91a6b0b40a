/*
 * Enters values in a document's controls by mouse, finger and keyboard, and checks what the
 * controls show and what the server holds after Submit. A `Hand` brings the press to its target, a
 * `Choice` uses a hand to enter one value, and `cases` and `tables` pair such choices with the
 * keys and values expected in the data. `beforeAll` builds one template with the labelled fields
 * both on the page and in a box, next to the tables. The hands share that template, but fill
 * documents of their own, told apart by title.
 */
import type { Locator } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { TestClient } from "../server/testing/TestClient.ts";
import { controlType } from "../src/base/templates/controlTypes.ts";
import { rebuildDataSchema } from "../src/base/templates/rebuildDataSchema.ts";
import { toolboxGroups } from "../src/designer/catalog/toolbox.ts";
import { control, field, fieldsIn, fieldsWithGrades, grades, page, table } from "./everyControl.ts";
import { openDocument, openVexo, signIn, type Vexo } from "./openVexo.ts";
import { cell, documents, press } from "./steps.ts";

/** Presses something, at its middle unless told otherwise. The keyboard only goes there. */
type Hand = (target: Locator, options?: { position: { x: number; y: number } }) => Promise<void>;
/** Enters something in a control, or takes it back. */
type Choice = (control: Locator, hand: Hand) => Promise<void>;

/**
 * Without `hasTouch`, Playwright's `tap` throws, so the finger's browser context takes these
 * options in.
 */
const phone = {
  hasTouch: true,
  userAgent: "Mozilla/5.0 (Linux; Android 14; Pixel 8) Chrome/131.0.0.0 Mobile",
};

/**
 * Outside a grid it is enough to focus the input, be it the target itself or one inside it. In a
 * grid the focus goes to the grid, and arrow keys lead to the cell. Nothing is entered or ticked
 * here, which is why the choices press Enter or Space themselves when the hand is this one.
 */
const keyboard: Hand = async (target) => {
  const page = target.page();
  if (!(await target.evaluate((element) => element.closest("[role=grid]")))) {
    await target
      .locator("input")
      .or(target.and(page.locator("input")))
      .focus();
    return;
  }
  await target.locator("xpath=ancestor::*[@role='grid']").focus();
  await page.keyboard.press("ArrowUp"); // Enter has gone on to the cell below
  // The target may be the focused cell or something within it, such as the checkbox that `ticks`
  // looks for, so both are matched. The count is taken anew after each ArrowRight.
  const isChosen = target.and(page.locator(".focused, .focused *"));
  while (!(await isChosen.count())) await page.keyboard.press("ArrowRight");
};
/**
 * The names do more than label the tests: they become document titles, as in "By mouse", and
 * "finger" decides whether the device is a phone.
 */
const hands: Readonly<Record<string, Hand>> = {
  mouse: (target, options) => target.click(options),
  finger: (target, options) => target.tap(options),
  keyboard,
};

/**
 * In a field the old text is selected first, so that the new one replaces it. A cell is typed into
 * without that, and needs Enter to finish the entry. By keyboard a field gets Enter too, since
 * `picks` relies on it to take the option whose name was typed.
 */
const types =
  (text: string): Choice =>
  async (control, hand) => {
    const { keyboard: keys } = control.page();
    const isCell = await control.evaluate((element) => element.matches("[role=gridcell]"));
    await hand(control);
    if (!isCell) await keys.press("Control+A");
    await keys.type(text);
    if (isCell || hand === keyboard) await keys.press("Enter");
  };

const picks =
  (name: string): Choice =>
  async (control, hand) => {
    if (hand === keyboard) return types(name)(control, hand);
    const page = control.page();
    const isOpen = await control.getByRole("combobox", { expanded: true }).count();
    const arrow = control.getByRole("button", { name: "Open" });
    // `or` yields matches in document order, and the arrow lies inside the control. So `last` is
    // the arrow where there is one, and otherwise the control itself.
    if (!isOpen) await hand(arrow.or(control).last()); // a cell has none until it is pressed
    await hand(page.getByRole("option", { name }).or(page.getByRole("treeitem", { name })));
  };

const ticks =
  (role: "checkbox" | "radio", name: string | RegExp): Choice =>
  async (control, hand) => {
    await hand(control.getByRole(role, { name }));
    if (hand === keyboard) await control.page().keyboard.press("Space");
  };

/**
 * The mouse and the finger press one pixel inside the track's end: on a slider 200 wide, "End" is
 * x = 199 and "Home" is x = 1. The keyboard has keys for both ends.
 */
const slidesTo =
  (end: "Home" | "End"): Choice =>
  async (control, hand) => {
    const slider = control.getByRole("slider");
    const width = await slider.evaluate(({ clientWidth }) => clientWidth);
    if (hand === keyboard) await slider.press(end);
    else await hand(slider, { position: { x: end === "Home" ? 1 : width - 1, y: 5 } });
  };

/**
 * Where a case names the same choice twice, as Marks and Certificates do, the second turn takes
 * back what the first entered. Three turns are then on, off, on, and the value ends up stored.
 */
const [organic, medium, flax] = [ticks("checkbox", /Organic|Checked/), picks("Medium"), picks("Flax")];
/** A field's label, a choice and another one, what a document holds of the first, and the table's column that takes the same. */
const cases: readonly [string, Choice, Choice, key: string, stored: unknown, column?: string][] = [
  ["Name", types("Ann"), types("Bob"), "name", "Ann", "article"],
  ["Price", types("2.5"), types("9"), "price", 2.5, "weight"],
  ["Day", types("2026-03-01"), types("2026-12-31"), "day", "2026-03-01", "sent"],
  ["Time", types("07:30"), types("14:45"), "time", "07:30", "at"],
  ["Grade", medium, flax, "grade", "m1", "material"],
  ["Branch", medium, flax, "branch", "m1"],
  ["Marks", medium, medium, "marks.0._", "m1"],
  ["Certificates", organic, organic, "organic", true, "ok"],
  ["Verdict", ticks("radio", "Passed"), ticks("radio", "Failed"), "verdict", "pass"],
  ["Rating", slidesTo("End"), slidesTo("Home"), "rating", 100],
];

/** Further tables with a column of texts, and what a document holds of the first one. */
const tables = [
  ["Free table", "c-0", "free", '[["","Ann",""]]'],
  ["Quantities", "label", "matrix.0.label", "Ann"],
  ["Measurements", "mp", "chart.0.mp", "Ann"],
  ["Chemical tests", "parameter", "tests.0.parameter", "Ann"],
];

test("every field that the toolbox offers is tried, but those whose files the device's own windows choose", () => {
  const names = [...cases, ...tables].map(([name]) => name);
  // A field with neither label nor title becomes the text "undefined", which is no name in the
  // lists, so it doesn't count as tried.
  const tried = fieldsIn().filter(({ fieldLabel, title }) => names.includes(String(fieldLabel ?? title)));
  const forgotten = toolboxGroups.Fields.filter(
    (type) => controlType(type).dataType !== "file" && !tried.some(({ xtype }) => xtype === type),
  );
  expect(forgotten).toEqual([]);
});

let vexo: Vexo;
let admin: TestClient;
let templateId: string;

beforeAll(async () => {
  vexo = await openVexo();
  admin = await TestClient.signedIn(vexo.address);
  const { json: list } = await admin.post("list/", grades);
  // The fields in the box need the list as well, so a key `k` is listed as `k` and as `kInBox`.
  const keys = fieldsWithGrades.flatMap((key) => [key, `${key}InBox`]);
  const lists = keys.map((key) => ({ key, listId: list.listId, type: "user" as const }));
  const labelled = (place?: string) => fieldsIn(place).filter(({ fieldLabel }) => fieldLabel);
  const box = control("container", { items: labelled("InBox") });
  const filled = fieldsIn().filter(({ title }) => tables.some(([name]) => name === title));
  const pages = [
    page("All", [...labelled(), ...filled, table, field("dynamicpanel", "boxes", { items: [box] })]),
  ];
  const template = { name: "Every choice", published: true, pages, lists };
  const { json } = await admin.post("template/", { ...template, ...rebuildDataSchema(template) });
  templateId = json.templateId;
});
afterAll(() => vexo.end());

test.each(Object.entries(hands))(
  "by %s, the last of several choices is what is shown and stored",
  { timeout: 360_000 }, // hundreds of presses
  async (name, hand) => {
    // The loop below works in the table's first row and in a box, so both get data at index 0
    // beforehand.
    const data = ["lines.0.hint", "boxes.0.empty"].map((k) => ({ k, v: "A row" }));
    const { json } = await admin.post("form/", { templateId, title: `By ${name}`, files: [], data });
    const viewport = { width: 1280, height: 1600 };
    const device = await vexo.browser.newContext({
      viewport,
      ...(name === "finger" && phone),
      baseURL: vexo.address,
    });
    const page = await signIn(device);
    await openDocument(page, `By ${name}`);
    await press(page, "Edit");
    await expect.poll(() => page.getByLabel("Name").first().isEditable()).toBe(true);

    const expected: Record<string, unknown> = {};
    // Takes three turns and compares the looks before and after them. For Name these are empty,
    // Ann, Bob, Ann: every turn has to change the look, and the last has to equal the first
    // choice's.
    const tryIn = async (control: Locator, [choice, other]: [Choice, Choice]) => {
      const shown = [await shownIn(control)];
      for (const [turn, choose] of [choice, other, choice].entries()) {
        await choose(control, hand);
        // Keeps the look that ended the polling, so the next turn is compared with exactly that
        // one.
        const look = async () => {
          shown[turn + 1] = await shownIn(control);
          return shown[turn + 1];
        };
        await expect.poll(look).not.toBe(shown[turn]);
      }
      expect(shown[3]).toBe(shown[1]);
    };
    const boxes = page.locator(".dynamicpanel_child");
    // Row 0 is the heading; the row at 1 is the one stored under `lines.0`.
    const row = page.getByRole("region", { name: "Lines" }).getByRole("row").nth(1);
    for (const [label, choice, other, key, stored, column] of cases) {
      const isLabelled = { has: page.getByText(label, { exact: true }) };
      for (const around of [page, boxes]) {
        const control = around.locator(".field", isLabelled).first().locator(".field-box, .field-content");
        await tryIn(control.first(), [choice, other]);
      }
      expected[key] = stored;
      expected[`boxes.0.${key}`] = stored;
      if (!column) continue;
      await tryIn(cell(row, column), [choice, other]);
      expected[`lines.0.${column}`] = stored;
    }

    for (const [title, column, key, stored] of tables) {
      const first = cell(page.getByRole("grid", { name: title, exact: true }), column).first();
      await tryIn(first, [types("Ann"), types("Bob")]);
      // The free table is held as a single JSON text of its rows, the others under a key per cell.
      expected[key] = stored;
    }

    await press(page, "Submit");
    await press(page, "Yes");
    await documents(page).waitFor();
    const { data: held } = (await admin.get(`form/${json.formId}`)).json;
    // Further keys may be there, such as the hint that the document began with.
    expect(Object.fromEntries(held.map(({ k, v }: { k: string; v: unknown }) => [k, v]))).toMatchObject(
      expected,
    );
  },
);

/** All that can be seen of what a control holds. */
function shownIn(control: Locator): Promise<string> {
  return control.evaluate((element) => {
    const inputs = [...element.querySelectorAll<HTMLInputElement>("input, [role=checkbox]")];
    // An element that has the checkbox role but is no input has neither `value` nor `checked`; its
    // state shows in `ariaChecked`.
    const held = inputs.map(({ value, checked, ariaChecked }) => [value, checked, ariaChecked]);
    return JSON.stringify([element.textContent, held]);
  });
}
