/*
 * Checks in a real browser what depends on layout, focus, scrolling and pointers once a form is
 * drawn. Most tests describe a component, let show open and draw it, act as a user would and then
 * look at the page or at the values in the form's document. Drawing and rules take effect later
 * than the action that causes them, so many expectations poll instead of looking once.
 */
import { expect, onTestFinished, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import ".";
import { handleErrorsWith } from "../../base/events/raise";
import type { PageComponent } from "../../base/templates/PageComponent";
import { ComponentView } from "../../ui/components/ComponentView";
import type { BaseField } from "../../ui/fields/BaseField";
import { draw } from "../../ui/testing/draw";
import { openTestForm } from "../runtime/testing/openTestForm";
import type { Table } from "./tables/Table";

/**
 * Opens a form and draws its first page in a box of 400 by 400 pixels, which makes scrolling and
 * visibility predictable. A test that needs rules or a layout of its own passes a template in the
 * options.
 */
function show(component: PageComponent, options?: Parameters<typeof openTestForm>[1]) {
  const form = openTestForm([component], options);
  draw(
    <div style={{ width: 400, height: 400 }}>
      <ComponentView component={form.pages.children[0]} />
    </div>,
  );
  return form;
}

/**
 * The required name gives the check at exit something to find, the id is filled without a user,
 * and the table makes the rows heavier.
 */
const fields = [
  { xtype: "textfield", key: "name", fieldLabel: "Name", allowBlank: false },
  { xtype: "textfield", key: "id", autofill: "copyindex" },
  { xtype: "table", key: "steps", columns: [{ xtype: "gridcol", key: "step" }] },
];
const panel = {
  xtype: "dynamicpanel",
  key: "rows",
  rows: 300,
  items: [{ xtype: "container", items: fields }],
};
/**
 * There is one such input in each drawn row, so their number tells how many rows are drawn.
 */
const inputs = () => page.getByLabelText("Name").elements().length;

test("of 300 rows only those near the view are drawn; the others are filled, checked and brought out", async () => {
  // Rows 0 to 249 get a name, so row 250 is the first whose required field is blank.
  const data = Object.fromEntries(
    Array.from({ length: 250 }, (_, row) => [`rows.${row}.name`, `Row ${row}`]),
  );
  const { controller, document, find, pages } = show(panel, { data });
  // The last row is far out of view, yet its id has to be filled.
  await expect.poll(() => document.getValue("rows.299.id")).toBe("1");
  expect(inputs()).toBeLessThan(30);

  // The check fails on row 250, which wasn't drawn, and has to bring it out so that the user sees
  // what is missing.
  expect(controller.beforeExit()).toBe(false);
  await expect.poll(() => find("rows.250.name").element).toBeDefined();

  // The browser limits the distance to the real end, so a number beyond it is enough. Row 1 must
  // then be dropped again, or scrolling would pile up drawn rows.
  pages.children[0].element?.scrollTo(0, 1_000_000);
  await expect.poll(() => find("rows.299.name").element).toBeDefined();
  await expect.poll(() => find("rows.1.name").element).toBeUndefined();
  await page.getByLabelText("Name").last().fill("Last");
  await expect.poll(() => document.getValue("rows.299.name")).toBe("Last");
});

test("the last field can be scrolled up, but not out of a low page", async () => {
  const field = { xtype: "textarea", key: "name", fieldLabel: "Name", height: 200 };
  const layout = { type: "vbox" };
  // The field is 200 pixels high in a box of 400, so it would fit without scrolling. The page must
  // offer room below it, but keep part of the field in view at the very end.
  const { pages, find } = show(field, { template: { pages: [{ xtype: "page", layout, items: [field] }] } });
  await expect.element(page.getByLabelText("Name")).toBeVisible();
  const scroller = pages.children[0].element;
  scroller?.scrollTo(0, 1_000_000);
  expect(scroller?.scrollTop).toBeGreaterThan(0);
  expect(find("name").element?.getBoundingClientRect().bottom).toBeGreaterThan(100);
});

test("a field that stands beyond the page can be scrolled clear of its edge", async () => {
  // The field ends at 10 + 600 = 610 pixels, well beyond the box of 400.
  const field = { xtype: "textfield", key: "name", fieldLabel: "Name", width: 600, x: 10, y: 10 };
  const layout = { type: "absolute" };
  const { pages, find } = show(field, { template: { pages: [{ xtype: "page", layout, items: [field] }] } });
  await expect.element(page.getByLabelText("Name")).toBeVisible();
  const scroller = pages.children[0].element;
  scroller?.scrollTo(1_000_000, 0);
  const [edge, end] = [scroller, find("name").element].map(
    (each) => each?.getBoundingClientRect().right ?? 0,
  );
  // Scrolled to the end, 16 pixels stay free between the field and the edge. Without them the
  // field would stick to it.
  expect(edge - end).toBe(16);
});

// Each case makes the rule true by another way of input: typing the whole word, replacing "good"
// by "ba", which the list has to complete to "bad", and ticking a box with the space bar.
test.each([
  ["a text", { xtype: "textfield" }, "bad"],
  [
    "the text of a list's item",
    { xtype: "combo", forceSelection: true, value: "good" },
    "{Control>}a{/Control}ba",
  ],
  ["a tick", { xtype: "checkbox" }, " "],
])("Tab goes on to the field that %s has asked for", async (_, settings, keys) => {
  const answer = { key: "answer", fieldLabel: "Answer", ...settings };
  const reason = { xtype: "textfield", key: "reason", fieldLabel: "Reason", hidden: true };
  // The hidden field stands between the other two. If Tab moved on before the rule had shown it,
  // the focus would land on "Next".
  const items = [answer, reason, { xtype: "textfield", key: "next", fieldLabel: "Next" }];
  const rule = "{answer} == 'bad' || {answer} == true";
  const conditionalStyles = [{ rule, style: {}, config: { hidden: false }, fields: ["reason"] }];
  const { find } = show(answer, { template: { pages: [{ xtype: "page", items }], conditionalStyles } });
  find("answer").set({ items: ["good", "bad"].map((t) => ({ t })) });
  await expect.element(page.getByLabelText("Answer")).toBeVisible();
  // The first Tab enters the answer, the second leaves it, and it is this leaving that must wait
  // for the rule.
  await userEvent.keyboard(`{Tab}${keys}{Tab}`);
  await expect.element(page.getByLabelText("Reason")).toHaveFocus();
});

// Paper can't be scrolled, so the limit to rows near the view must not apply: 60 rows are twice
// what the first test allows on screen.
test("in print all rows are drawn", async () => {
  show({ ...panel, rows: 60 }, { mode: "print" });
  await expect.poll(inputs).toBe(60);
});

test("what is docked stands at the edges of its box", async () => {
  const label = (text: string, dock?: string) => ({ xtype: "label", text, dock });
  // The foot is listed before the head, so the order in the text comes from dock and not from the
  // list.
  show({
    xtype: "panel",
    items: [label("Body")],
    dockedItems: [label("Foot", "bottom"), label("Head", "top")],
  });
  await expect.poll(() => document.querySelector(".panel")?.textContent).toBe("HeadBodyFoot");
});

test("the check at exit shows a cell that lies behind a filter, far below and to the side", async () => {
  // Six columns of at least 150 pixels take 900, while the table is 380 wide, so the name column
  // starts out of sight.
  const wide = ["a", "b", "c", "d", "e", "f"].map((key) => ({ xtype: "gridcol", key, minWidth: 150 }));
  const columns = [...wide, { xtype: "gridcol", key: "name", allowBlank: false }];
  // Rows 0 to 199 hold "x"; row 200, the last of 201, is blank and so invalid. The filter for "x"
  // then hides just that row.
  const data = Object.fromEntries(Array.from({ length: 200 }, (_, row) => [`t.${row}.name`, "x"]));
  const { controller, find } = show({ xtype: "table", key: "t", rows: 201, width: 380, columns }, { data });
  const { grid } = find<Table>("t");
  grid.filters.set(grid.columns.find("name")!, "like", "x");
  // For its cell to be seen, the check has to get past the filter and scroll in both directions.
  controller.beforeExit();
  await expect.poll(() => document.querySelector(".grid-cell.invalid-field")).not.toBeNull();
  await expect.element(document.querySelector<HTMLElement>(".grid-cell.invalid-field")).toBeInViewport();
});

test("in a grouped table, cells are copied beside a header, and pasted as a block over an editor's text", async () => {
  const columns = ["kind", "a", "b"].map((key) => ({ xtype: "gridcol", key }));
  const rows = [
    ["K", "one", "two"],
    ["K", "three", "four"],
  ];
  // Gives one entry for each cell, such as "t.1.b" with "four".
  const data = Object.fromEntries(
    rows.flatMap((cells, row) => cells.map((v, at) => [`t.${row}.${columns[at].key}`, v])),
  );
  const form = show({ xtype: "table", key: "t", group: "kind", clipboard: true, columns }, { data });
  // The click and the Shift-click mark two cells in the first row of the group, and the copy takes
  // them as a block.
  await page.getByText("one").click();
  await page.getByText("two").click({ modifiers: ["Shift"] });
  await userEvent.copy();
  // The paste starts at "three" and must spread over two cells, instead of putting the whole
  // copied text into the one that was clicked.
  await page.getByText("three").click();
  await userEvent.paste();
  expect(["a", "b"].map((key) => form.document.getValue(`t.1.${key}`))).toEqual(["one", "two"]);
});

test("a press on an empty slider's lowest value stores it", async () => {
  const { document } = show({ xtype: "touchslider", key: "grade", width: 300 });
  // Ten pixels from the left end of a slider 300 wide means its lowest value. The stored 0 must be
  // told apart from no answer.
  await page.getByRole("slider").click({ position: { x: 10, y: 16 } });
  await expect.poll(() => document.getValue("grade")).toBe(0);
});

test("a finger that scrolls the page over a slider changes nothing, one that is lifted there does", async () => {
  const { document } = show({ xtype: "touchslider", key: "grade", width: 300 }, { data: { grade: 3 } });
  await expect.element(page.getByRole("slider")).toHaveValue("3");
  const slider = page.getByRole("slider").element() as HTMLInputElement;
  // Replays a touch: the finger lands, the value moves to 9, and the touch ends in the given way.
  const touch = (end: "pointercancel" | "pointerup") => {
    const finger = { bubbles: true, pointerType: "touch" };
    slider.dispatchEvent(new PointerEvent("pointerdown", finger));
    // React watches the value through a setter on the element itself. Going through the
    // prototype's setter passes it by, so that React takes the input event for a real change.
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")?.set?.call(slider, "9");
    slider.dispatchEvent(new Event("input", { bubbles: true }));
    slider.dispatchEvent(new PointerEvent(end, finger));
    slider.blur();
  };
  // A browser sends pointercancel when it takes the touch over for scrolling, so the 9 must be
  // dropped and the 3 come back. With pointerup the same movement counts.
  touch("pointercancel");
  await expect.element(slider).toHaveValue("3");
  touch("pointerup");
  await expect.poll(() => document.getValue("grade")).toBe(9);
});

test("a rule colors whatever it names, and gives the component its own color back", async () => {
  // The component's own colour is given as "background-color" and the rule's as "background".
  // Taking the shorthand away must not take the own colour with it.
  const own = { "background-color": "blue" };
  const items = [
    { xtype: "textfield", key: "a" },
    { xtype: "label", itemId: "_label", text: "Note", style: own },
    { xtype: "container", itemId: "_box", style: own },
  ];
  const rule = { rule: "{a}", fields: ["_label", "_box"], style: { background: "red" }, config: {} };
  const { pages, find } = show({ xtype: "container", items }, { template: { conditionalStyles: [rule] } });
  const colors = () => rule.fields.map((itemId) => pages.down({ itemId })?.element?.style.backgroundColor);
  find<BaseField>("a").setValue("x");
  await expect.poll(colors).toEqual(["red", "red"]);
  find<BaseField>("a").setValue("");
  await expect.poll(colors).toEqual(["blue", "blue"]);
});

test("a component that can't be made says so in its place, and the rest of the page works", async () => {
  // The column raises an error on purpose, which is swallowed here. handleErrorsWith returns the
  // handler it replaces, and that one is put back even if the test fails.
  const handler = handleErrorsWith(() => undefined);
  onTestFinished(() => void handleErrorsWith(handler));
  // A table's column can't stand alone in a container, so it serves as the broken part, beside a
  // field that has to go on working.
  const column = { xtype: "gridcol", key: "column" };
  const { document } = show({ xtype: "container", items: [column, fields[0]] });
  await expect.element(page.getByText("This part of the form can't be shown.")).toBeVisible();
  await page.getByLabelText("Name").fill("Works");
  await expect.poll(() => document.getValue("name")).toBe("Works");
});
