/*
 * Checks panels whose rows are added, moved, removed, pasted and counted by rules, and the helpers
 * that work out arrows and photo widths. Most tests make a panel directly and compare its children
 * with what was told or stored; those that need a document open a whole form. Rows are kept in
 * variables before a change, so that a later order can be compared with the same objects.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ManualClock, setClock } from "../../../base/dates/clock";
import { create, createStored, type Settings } from "../../../ui/Component";
import type { BaseField } from "../../../ui/fields/BaseField";
import { UI } from "../../../ui/UI";
import { openTestForm } from "../../runtime/testing/openTestForm";
import { albumSpans } from "./albumSpans";
import type { DynamicPages } from "./DynamicPages";
import type { DynamicPanel } from "./DynamicPanel";
import { moveArrows } from "./moveArrows";
import { pasteRows } from "./pasteRows";
import type { Repeatable } from "./Repeatable";

const clock = new ManualClock();
beforeEach(() => setClock(clock));
afterEach(() => setClock());

const row = { xtype: "container", itemId: "_row", items: [{ xtype: "textfield", key: "name" }] };

function makePanel(settings: Settings = {}): DynamicPanel {
  return create("dynamicpanel", { key: "rows", items: [row], ...settings });
}

/** The events that reach whoever keeps the data of the rows. */
function eventsOf(panel: Repeatable): string[] {
  // The first argument of an event is dropped and the places are kept, so a row that goes from 2
  // to 0 reads "swap 2 0".
  const told: string[] = [];
  for (const event of ["insert", "delete", "swap"] as const) {
    panel.on(event, (_, ...at) => void told.push([event, ...at].join(" ")));
  }
  return told;
}

test("rows come at the end and then go to their place; the last one leaves an empty one behind", () => {
  const panel = makePanel({ rows: 2, insertAt: 0 });
  const told = eventsOf(panel);
  const [first, second] = panel.children;
  const added = panel.addChild();
  expect(panel.children).toEqual([added, first, second]);
  // The keys follow the places of the rows, not the order in which they were made: the row added
  // last is now rows.0.
  expect(panel.all("textfield").map(({ dataKey }) => dataKey)).toEqual(
    [0, 1, 2].map((at) => `rows.${at}.name`),
  );
  expect(panel.moveChild(0, -1)).toBeUndefined();
  // A place beyond the end means the last one, so 9 becomes 2 here. The place -1 above is refused
  // and tells nothing.
  expect(panel.moveChild(0, 9)).toEqual([first, second, added]);
  // The loop runs over a copy, because each removal changes the list of children.
  for (const child of [...panel.children]) panel.removeChild(child);
  expect(panel.children).toHaveLength(1);
  // Adding at place 0 tells of an insert at the end and then a swap, so that whoever keeps the
  // data can follow both steps. After the third delete comes the insert of the empty row that is
  // left behind.
  expect(told).toEqual(["insert 2", "swap 2 0", "swap 0 2", "delete 0", "delete 0", "delete 0", "insert 0"]);

  const empty = makePanel({ rows: 0, hideEmpty: true });
  expect([empty.children.length, empty.hidden]).toEqual([0, true]);
  empty.addChild();
  expect(empty.hidden).toBe(false);
  empty.removeChild(0);
  expect([empty.children.length, empty.hidden]).toEqual([0, true]);
});

test("a smaller number of rows takes only empty ones away, from the end", async () => {
  const fields = [
    { xtype: "textfield", key: "name" },
    { xtype: "photofield", key: "photo" },
    { xtype: "counter", key: "no", saveValue: true },
  ];
  const panel = { xtype: "dynamicpanel", key: "rows", rows: 5, items: [{ ...row, items: fields }] };
  // The file makes row 1 count as filled, though no field holds typed text. The saved number of
  // the counter doesn't: rows 4, 3 and 2 go, and row 0 stays because the removal stops at row 1.
  const { find } = openTestForm([panel], { document: { files: [{ key: "rows.1.photo", storeId: "s" }] } });
  const rows = find<DynamicPanel>("rows");
  rows.set({ rows: 0 });
  expect(rows.children).toHaveLength(2);

  rows.set({ rows: 4 });
  // Row 3 is now the last and filled, so a request for one row can't take a single row away.
  find<BaseField>("rows.3.name").setValue("just typed");
  rows.set({ rows: 1 });
  expect(rows.children).toHaveLength(4);
});

// A negative number counts as 0 and a half as 1. An infinite number, a huge one and a word change
// nothing, so the two rows stay.
test.each([
  ["0", 0],
  [-1, 0],
  [0.5, 1],
  ["3", 3],
  [Number.POSITIVE_INFINITY, 2],
  [4006381333931, 2],
  ["many", 2],
])("a rule that asks for %s rows makes %i of two empty ones", (rows, count) => {
  const panel = makePanel({ rows: 2 });
  panel.set({ rows });
  expect(panel.children).toHaveLength(count);
});

test("in a grid of 4 columns, rows of 2 go up and down by 2", () => {
  const layout = { type: "grid", columns: 4 };
  const panel = makePanel({ rows: 4, layout, items: [{ ...row, colspan: 2 }] });
  const [first, second, third, fourth] = panel.children;
  // Two rows of colspan 2 fill a line of 4 columns, so one step down goes from place 0 to place 2.
  // With 2 columns shown a line holds one row, and the next step goes from 2 to 3.
  panel.stepRow(first, "down");
  expect(panel.children).toEqual([second, third, first, fourth]);
  panel.set({ columnsShown: 2 }); // the page is narrower now
  panel.stepRow(first, "down");
  expect(panel.children).toEqual([second, third, fourth, first]);
});

/**
 * A case names just what differs from four rows with one on each line. Positions count from 1: in
 * a grid with 2 per line, position 2 can go right to 3, down to 4 and left to 1, but has no line
 * above it.
 */
const usual = { count: 4, perLine: 1, isShort: false, isNarrow: false };
test.each<[string, string, Partial<Parameters<typeof moveArrows>[1]> & { position: number }, string]>([
  ["a list's first row", "vbox", { position: 1 }, "down"],
  ["a list's short row", "vbox", { position: 2, isShort: true }, "up"],
  ["a line's last row", "hbox", { position: 4, perLine: Number.POSITIVE_INFINITY }, "left"],
  ["a grid's row", "grid", { position: 2, perLine: 2 }, "right down left"],
  ["a grid's last row", "grid", { position: 4, perLine: 2 }, "up left"],
  ["the only row", "vbox", { position: 1, count: 1, isShort: true, isNarrow: true }, "right down"],
])("%s can go where there is room", (_, layout, place, arrows) => {
  expect(moveArrows(layout, { ...usual, ...place }).join(" ")).toBe(arrows);
});

test("buttons of the form show what can be done with the rows", () => {
  const panel = makePanel({ rows: 0 });
  const button = (type: "addbutton" | "removebutton", settings: Settings = {}) => {
    const made = createStored(type, settings);
    panel.registerButton(made);
    return made;
  };
  const add = button("addbutton");
  // With hideEmpty the remove button is idle as long as there is no row to remove. The add button
  // stays in use.
  const remove = button("removebutton", { hideEmpty: true });
  expect([remove.isIdle, add.isIdle]).toEqual([true, false]);
  add.press();
  expect([panel.children.length, remove.isIdle]).toEqual([1, false]);
  // The click removes nothing yet. It puts the panel into a mode in which rows can be picked for
  // removal, and adding is locked until a removal ends that mode.
  remove.fire("click");
  expect([panel.mode, add.disabled, remove.disabled, remove.get("pressed")]).toEqual([
    "remove",
    true,
    false,
    true,
  ]);
  panel.removeChild(0);
  expect([panel.mode, add.disabled]).toEqual([undefined, false]);
});

test("pasted lines fill the rows from the focused field on, and make new ones", () => {
  const fields = ["a", "b", "c"].map((key) => ({ xtype: "textfield", key, readOnly: key === "b" }));
  const panel = makePanel({ rows: 2, items: [{ ...row, items: fields }] });
  // The paste starts in the second of two rows and has three lines, so two rows are added. Quotes
  // keep a tab or a line break inside one cell; the break becomes a space in a field of one line.
  // The read-only field uses up its text without taking it.
  pasteRows(panel, panel.children[1].children[0], 'x\tlocked\t"one\ttwo"\n"y\r\ny"\t\tz\nw');
  const values = panel.children.map((child) =>
    child.children.map((field) => (field as BaseField).getValue() ?? "").join("|"),
  );
  expect(values).toEqual(["||", "x||one\ttwo", "y y||z", "w||"]);
});

test("a field is empty where a pasted text is none of its own, and the user is told", () => {
  const notice = vi.spyOn(UI, "keptMsg").mockReturnValue();
  const fields = [
    { xtype: "numberfield", key: "a", value: 5 },
    { xtype: "datefield", key: "b", value: "2026-03-01" },
    { xtype: "vexo-fractionfield", key: "d", value: 0.5 },
    { xtype: "combo", key: "c", value: "Red", forceSelection: true, items: [{ t: "Red" }, { t: "Blue" }] },
    { xtype: "checkbox", key: "e", checked: true },
  ];
  const panel = makePanel({ rows: 2, items: [{ ...row, items: fields }] });
  // Each field starts with a value, so an empty one shows that the refused text cleared it. "blue"
  // finds the item "Blue" despite its case. Both boxes end up unticked, but "some" is reported as
  // a misfit, while "no" is a proper answer.
  pasteRows(panel, panel.children[0].children[0], "abc\tsoon\t1/0\tGreen\tsome\n1.5\t\t3/8\tblue\tno");
  const texts = panel.children.map(({ children }) => children.map((field) => (field as BaseField).text));
  expect(texts).toEqual([
    ["", "", "", "", "false"],
    ["1.5", "", "3/8", "Blue", "false"],
  ]);
  // One message names the misfits of the whole paste, instead of one message for each cell.
  expect(notice.mock.calls).toEqual([[expect.stringMatching(/cells empty: .*abc.*soon.*Green.*some/)]]);
});

test("rows that are a single field take a pasted line each", () => {
  const panel = makePanel({ items: row.items });
  pasteRows(panel, panel.children[0], "x\ny");
  expect(panel.children.map((field) => field.get("value"))).toEqual(["x", "y"]);
});

test("the only repeated page is replaced by a fresh one, after a question", async () => {
  const items = [{ xtype: "page", caption: "{rooms.name}", items: row.items }];
  const { find, document } = openTestForm([{ xtype: "dynamicpages", key: "rooms", rows: 0, items }], {
    data: { "rooms.0.name": "<Hall>" },
  });
  const pages = find<DynamicPages>("rooms");
  const ask = vi.spyOn(UI, "confirmWarning").mockResolvedValue(true);
  await pages.confirmRemoveChild();
  // The caption comes from the data and goes into a message that can hold markup, so its angle
  // brackets must arrive escaped.
  expect(ask).toHaveBeenCalledWith("Confirm Delete", 'Delete "&lt;Hall&gt;"?');
  expect(document.data).toEqual([]);
  expect(pages.children.map((page) => pages.tabTextOf(page))).toEqual(["New page"]);
  expect(pages.activePage).toBe(pages.children[0]);
});

test("photos of an album take the columns that their height asks for, as far as the line has them", () => {
  const photo = (naturalWidth: number, naturalHeight: number) => ({
    height: 100,
    naturalWidth,
    naturalHeight,
  });
  const photos = [photo(300, 200), photo(100, 200), photo(4000, 1000), undefined, photo(4000, 1000)];
  // At height 100 the first photo is 150 wide and needs 2 columns of 100, the second is 50 wide
  // and needs 1. The third would be 400 wide, but the line has 1 column left. The missing photo
  // takes 1 on the next line, which leaves 3 for the last.
  expect(albumSpans(photos, 4, 100)).toEqual([2, 1, 1, 1, 3]);
});
