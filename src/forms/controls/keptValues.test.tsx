/*
 * Guards stored values against being changed by fields that merely show them. The first test walks
 * through many kinds of fields and cells holding values that their own input might format, round,
 * limit or complete, and expects the document to stay as it was. The second interrupts typing in
 * several ways and expects one whole text in the end. Both use lookElsewhere to imitate a switch
 * to another window, and takeTyped to bring what is typed into the document before it is compared.
 */
import { afterEach, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import ".";
import { ManualClock, setClock } from "../../base/dates/clock";
import type { PageComponent } from "../../base/templates/PageComponent";
import type { Settings } from "../../ui/Component";
import { ComponentView } from "../../ui/components/ComponentView";
import { draw } from "../../ui/testing/draw";
import { UI } from "../../ui/UI";
import { Window } from "../../ui/windows/Window";
import { openTestForm } from "../runtime/testing/openTestForm";

/**
 * The stored "Lin" used below is just the beginning of "Linen", so a list that completes or forces
 * a selection would be tempted to change it.
 */
const items = [{ t: "Cotton" }, { t: "Linen" }];
const tree = [{ t: "Fibres", items }];
/**
 * Two items look the same and differ in their value: a combo that went by the text would turn a
 * stored "2" into "1".
 */
const numbered = ["1", "2"].map((v) => ({ t: "Cotton", v }));

/** Every kind of field, with a value that it wouldn't take from its own input, or not so. */
const fields: readonly [type: string, stored: unknown, settings?: Settings][] = [
  ["textfield", "two\nlines"],
  ["textarea", "two\r\nlines "],
  ["numberfield", 12345.678, { format: "0,000.00" }],
  ["vexo-fractionfield", 0.33333],
  ["touchslider", 12, { increment: 10 }],
  ["datefield", "2020-01-05", { minValue: 0 }],
  ["timefield", "09:07", { minValue: "10:00" }],
  ["checkbox", true],
  ["radio", true],
  ["checkboxgroup", "a", { items: [{ boxLabel: "A", inputValue: "a" }] }],
  ["combo", "Lin", { items }],
  ["combo", "Lin", { items, forceSelection: true }],
  ["combo", "2", { items: numbered, valueField: "v" }],
  ["combo", "Wool", { items, editable: false }],
  ["multilinecombo", "Lin", { items, forceSelection: true }],
  ["vexo-treecombo", "Lin", { items: tree, forceSelection: true }],
  ["vexo-multilinetreecombo", "Lin", { items: tree }],
  ["vexo-tagfield", { "0._": "Wool", "1._": "Lin" }, { items, forceSelection: true }],
  ["vexo-treetagfield", { "0._": "Wool" }, { items: tree }],
];
/**
 * The same for a table's cells, whose editors open on entering. The number has more decimals than
 * a cell is likely to show.
 */
const columns: readonly [type: string, stored: unknown, settings?: Settings][] = [
  ["gridcol", "two\nlines"],
  ["numbercol", 12.34567],
  ["datecol", "2020-01-05"],
  ["timecol", "09:07"],
  ["listcol", "Lin", { editor: { items } }],
];
const measured = {
  "0.mp": "Chest",
  "0.lowTol": 0.12345,
  "0.sizes.0.name": "M",
  "0.sizes.0.spec": 10,
  "0.sizes.0.measurements.0._": 0.12345,
};

/**
 * The labels end in a number, such as "combo 10", by which the first test finds the inputs. The
 * position also makes the key, so that equal types stay apart.
 */
const components: PageComponent[] = [
  ...fields.map(([xtype, , settings], at) => ({
    xtype,
    key: `f${at}`,
    fieldLabel: `${xtype} ${at}`,
    ...settings,
  })),
  {
    xtype: "table",
    key: "t",
    columns: columns.map(([xtype, , settings], at) => ({ xtype, key: `c${at}`, text: xtype, ...settings })),
  },
  { xtype: "measurementtable", key: "m" },
];
/**
 * Joins the values into the flat form in which the document holds them, such as "f0", "f17.0._",
 * "t.0.c1" and "m.0.mp".
 */
const data = Object.fromEntries([
  ...fields.flatMap(([, stored], at) => entries(`f${at}`, stored)),
  ...columns.map(([, stored], at) => [`t.0.c${at}`, stored]),
  ...entries("m", measured),
]);

/**
 * A plain value gives one entry, an object one for each of its ends. Null needs its own test, as
 * its typeof is "object" too.
 */
function entries(key: string, stored: unknown): [string, unknown][] {
  if (typeof stored !== "object" || stored === null) return [[key, stored]];
  return Object.entries(stored).map(([end, value]) => [`${key}.${end}`, value]);
}

/** What a browser does when another window or app comes to the front, and when its user comes back. */
function lookElsewhere(): void {
  // The events are only dispatched, so the element keeps the real focus throughout, as it does
  // when a whole window loses it.
  const active = document.activeElement;
  active?.dispatchEvent(new FocusEvent("focusout", { bubbles: true }));
  window.dispatchEvent(new FocusEvent("focus"));
  active?.dispatchEvent(new FocusEvent("focusin", { bubbles: true }));
}

// Without an argument, the manual clock gives way to the usual one, also after a failure.
afterEach(() => setClock());

test("entering a field or cell, looking elsewhere, a key too many and leaving change no value", async () => {
  setClock(new ManualClock()); // the key goes before the field takes a pause for the end, however busy the machine is
  const { document: filled, form, pages } = openTestForm(components, { data });
  draw(<ComponentView component={pages.children[0]} />);
  await expect.element(page.getByLabelText("textfield 0")).toBeVisible();
  const inputs = page.getByLabelText(/ \d+$/).elements() as HTMLElement[];
  const cells = page.getByRole("gridcell").elements() as HTMLElement[];
  for (const place of [...inputs, ...cells]) {
    // Cells are clicked to be entered, while fields get the focus directly, since a click could
    // itself change a value, such as a tick.
    if (cells.includes(place)) await userEvent.click(place);
    else place.focus();
    lookElsewhere();
    // A slider gets no typed keys, because End would move it to its highest value.
    const isTyped = document.activeElement?.matches("textarea, input:not([type=range])");
    // The x and its removal leave the text as it was, but the field has seen input and may want to
    // store its own reading.
    await userEvent.keyboard(isTyped ? "{End}x{Backspace}{Tab}" : "{Tab}");
    form.takeTyped();
    // The whole document is compared, so an added entry fails as well as a changed one. The
    // element's HTML tells which place was at fault.
    expect(Object.fromEntries(filled.data.map(({ k, v }) => [k, v])), place.outerHTML).toEqual(data);
  }
});

test("what is typed before and after a look at another app, a message or the chat is one text", async () => {
  // "2" is an item of its own, so a list that lost the "4" on the way would end with a valid but
  // wrong choice.
  const offered: Settings = { items: ["2", "42"].map((t) => ({ t })), forceSelection: true };
  const columns = [
    { xtype: "gridcol", key: "text" },
    { xtype: "numbercol", key: "number" },
    { xtype: "listcol", key: "list", editor: offered },
  ];
  const {
    document: filled,
    form,
    pages,
  } = openTestForm([
    { xtype: "textfield", key: "text" },
    { xtype: "numberfield", key: "number" },
    { xtype: "combo", key: "list", ...offered },
    { xtype: "vexo-tagfield", key: "tags", ...offered },
    { xtype: "table", key: "table", columns },
    { xtype: "measurementtable", key: "measured", blocks: ["M"], blockSize: 1 },
  ]);
  draw(
    <>
      <ComponentView component={pages.children[0]} />
      <Window title="Chat" modal={false} width={200}>
        <input aria-label="Your message" />
      </Window>
    </>,
  );
  await expect.element(page.getByRole("grid").last()).toBeVisible();
  const cells = ["text", "number", "list", "sizes.{M}.measurements.0._"];
  const inputs = cells.map((column) => `[data-key] [data-column="${column}"]`);
  // The places are gathered once, before typing starts, and the list doesn't follow later changes
  // of the page.
  for (const place of document.querySelectorAll([".field input", ...inputs].join())) {
    await userEvent.click(place);
    await userEvent.keyboard("4");
    lookElsewhere();
    form.takeTyped(); // as when the page is hidden
    const input = document.activeElement as HTMLElement;
    // The alert isn't awaited here, because it stays open until the next step presses OK. After
    // that the focus has to return to the same input by itself.
    void UI.alert("Document Changed", "");
    await userEvent.click(page.getByRole("button", { name: "OK" }));
    await expect.element(input).toHaveFocus();
    // This time the focus really moves, into another window's input. Coming back must neither
    // select the "4", which the "2" would replace, nor start a new text.
    await userEvent.click(page.getByLabelText("Your message"));
    input.focus();
    await userEvent.keyboard("2{Tab}");
  }
  form.takeTyped();
  // Number fields have to store the number 42, the others the text "42". Entries beyond these are
  // allowed.
  expect(Object.fromEntries(filled.data.map(({ k, v }) => [k, v]))).toMatchObject({
    text: "42",
    number: 42,
    list: "42",
    "tags.0._": "42",
    "table.0.text": "42",
    "table.0.number": 42,
    "table.0.list": "42",
    "measured.0.sizes.0.measurements.0._": 42,
  });
});
