/*
 * Drives combo fields through typed text, keys and picks, then compares the value, the shown text
 * and the rows of the open list. The bare import of ComboBox is needed for its side effect: it
 * registers the "combo" type that create looks up by name. The helpers build an entered field over
 * three shared items, send it keys and read its rows. Lookups get answers that the test supplies,
 * and tests about timing put in a clock that they move by hand and end with a bare setClock().
 */
import { observable } from "mobx";
import { expect, test, vi } from "vitest";
import { ManualClock, setClock } from "../../base/dates/clock";
import { create, type Settings } from "../Component";
import "./ComboBox";
import type { ListItem } from "./lists/items";

/**
 * Banana and Anchor both contain "an", but only Anchor begins with it. Values differ from texts,
 * so a mix-up of the two shows, and f puts one item in part A and two in part B.
 */
const items = [
  { t: "Banana", v: "b", f: "A" },
  { t: "Anchor", v: "a", f: "B" },
  { t: "Cherry", v: "c", f: "B" },
];

/**
 * The caller's settings are spread last, so a test can replace the items or the value field.
 */
function combo(settings: Settings = {}) {
  const field = create("combo", { items, valueField: "v", ...settings });
  field.enter();
  return field;
}

function press(field: ReturnType<typeof combo>, ...keys: string[]) {
  // The event has nothing but its key, so ctrlKey and shiftKey read as undefined, which counts as
  // not pressed.
  for (const key of keys) field.keyDown({ key } as KeyboardEvent);
}

function shown(field: ReturnType<typeof combo>) {
  // Undefined while the list is closed, because collapsing drops the list object.
  return field.list?.rows.map(({ item }) => field.itemText(item));
}

test("typing offers what contains the text, whatever its case and accents, and Enter takes what begins with it", () => {
  const field = combo();
  field.enterText("ÁN ");
  expect(shown(field)).toEqual(["Banana", "Anchor"]);
  press(field, "Enter");
  expect([field.value, field.text, field.isExpanded]).toEqual(["a", "Anchor", false]);
  field.enterText("xyz");
  expect(field.isExpanded).toBe(false);
});

// With forceSelection, a text that means no single item leaves "b" as it is: "an" fits two items,
// and "cherry" reads like both Cherry and CHERRY. Of two items written exactly alike, the first is
// taken. A blank text empties the field before the list is searched, so " " doesn't find "Not
// ripe". Without forceSelection, only the exact text stands for an item.
test.each([
  [{ forceSelection: true }, "xyz", "b", "Banana"],
  [{ forceSelection: true }, "Cherry", "c", "Cherry"],
  [{ forceSelection: true }, "che", "c", "Cherry"],
  [{ forceSelection: true }, "an", "b", "Banana"],
  [{ forceSelection: true }, " chérry", "c", "Cherry"],
  [{ forceSelection: true, items: [...items, { t: "CHERRY", v: "C" }] }, "cherry", "b", "Banana"],
  [{ forceSelection: true, items: [...items, { t: "Cherry", v: "C" }] }, "cherry", "c", "Cherry"],
  [{ forceSelection: true, filterValue: "A" }, "cherry", "b", "Banana"],
  [{ forceSelection: true }, "", null, ""],
  [{ forceSelection: true, items: [...items, { t: "Not ripe" }] }, " ", null, ""],
  [{ forceSelection: false }, "xyz", "xyz", "xyz"],
  [{ forceSelection: false }, "Cherry", "c", "Cherry"],
  [{ forceSelection: false }, "cherry", "cherry", "cherry"],
])("with %j, leaving %j gives %j", (settings, text, value, display) => {
  const field = combo({ value: "b", ...settings });
  field.enterText(text);
  // Likeness counts only when typing has ended: until then "che" isn't taken for Cherry.
  field.leave();
  expect([field.value, field.text]).toEqual([value, display]);
});

test("a filter value narrows the list, and a required field takes the only item left", () => {
  const field = combo({ filterValue: "B", allowBlank: false });
  expect([field.offeredItems.length, field.value]).toEqual([2, null]);
  field.set({ filterValue: "A" });
  expect(field.value).toBe("b");
  // Blank is allowed here, so the only item left isn't taken.
  expect(combo({ filterValue: "A" }).value).toBe(null);
});

// Both towns have the value "1". The filter is a preference, not a condition: DE prefers Berlin,
// while FR offers neither and the first one, Boston, still gives the text. The number 1 is looked
// up again as "1".
test.each([
  ["DE", "1", "Berlin"],
  ["US", "1", "Boston"],
  [undefined, "1", "Boston"],
  ["FR", "1", "Boston"],
  ["DE", 1, "Berlin"],
])(
  "with the filter value %s, the value %j is the item of that part of the list",
  (filterValue, value, text) => {
    const towns = [
      { t: "Boston", v: "1", f: "US" },
      { t: "Berlin", v: "1", f: "DE" },
    ];
    expect(combo({ items: towns, filterValue, value }).text).toBe(text);
  },
);

test("a list that comes late gives the value its text and the required field its item", () => {
  const store = observable({ records: [] as ListItem[], isLoading: true }, {}, { deep: false });
  const field = combo({ store, value: "c" });
  const required = combo({ store, filterValue: "A", allowBlank: false });
  expect(field.text).toBe("c");
  // The order counts: the end of loading starts the waiting work at once, and the required field
  // would find no item if the records came second.
  Object.assign(store, { records: items, isLoading: false });
  expect([field.text, required.value]).toEqual(["Cherry", "b"]);
});

test("a value that no list holds keeps the text that it came with", () => {
  const field = combo({ value: { v: "z", t: "Zebra" }, forceSelection: true });
  expect([field.value, field.text]).toEqual(["z", "Zebra"]);
});

test("a choice can be refused before it counts, or cleared after it", () => {
  const field = combo();
  const added: unknown[] = [];
  field.on("beforeselect", (_, item) => item !== items[0]);
  // The event comes last in a choice, after the new value is set, so the handler reads "a" and its
  // null isn't overwritten.
  field.on("select", () => {
    added.push(field.value);
    field.setValue(null);
  });
  for (const item of items) field.pick(item);
  expect([added, field.value]).toEqual([["a", "c"], null]);
});

test("only the answer to what was typed last is shown", async () => {
  const answers = new Map<string, (found: ListItem[]) => void>();
  const query = (text: string) => new Promise<ListItem[]>((resolve) => answers.set(text, resolve));
  // Without these two settings, a field with a query waits 500 ms and asks only from 4 characters
  // on.
  const field = combo({ items: [], query, queryDelay: 0, minChars: 1 });
  field.enterText("a");
  field.enterText("an");
  answers.get("an")?.([items[1]]);
  // One turn is enough: the answer has queued the rest of the lookup before this line queues the
  // test's.
  await Promise.resolve();
  // The question is "an" by now, so this late answer is dropped before it can replace the items.
  answers.get("a")?.([items[0]]);
  await Promise.resolve();
  expect(shown(field)).toEqual(["Anchor"]);
});

test("Escape closes the list only, Tab takes the item along that the keys have gone to", () => {
  const field = combo({ value: "b" });
  field.expand();
  field.list?.pointAt(field.offeredItems[0]);
  press(field, "Tab");
  expect(field.value).toBe("b");
  press(field, "ArrowDown", "ArrowDown", "Escape");
  expect([field.isExpanded, field.value]).toEqual([false, "b"]);
  // The first ArrowDown opens the list, the second goes from Banana to Anchor. Escape dropped that
  // above; Tab picks it.
  press(field, "ArrowDown", "ArrowDown", "Tab");
  expect(field.value).toBe("a");
});

test("Tab leaves a typed text as it is where any text can be typed, unless the user has gone to an item", () => {
  const typed = (settings: Settings, text: string, ...keys: string[]) => {
    const field = combo(settings);
    field.enterText(text);
    press(field, ...keys, "Tab");
    field.leave();
    return field.value;
  };
  expect(typed({}, "Ban")).toBe("Ban");
  expect(typed({}, "Ban", "ArrowDown")).toBe("b");
  expect(typed({ forceSelection: true }, "Ban")).toBe("b");
  // The text is typed back to what the field held. Enter still takes Banana, because the best
  // match stays highlighted where any text is allowed.
  const again = combo({ value: "Ban" });
  for (const text of ["B", "Ban"]) again.enterText(text);
  press(again, "Enter");
  expect(again.value).toBe("b");
  // The better match stands second, so taking the first row that contains "red" would give Dark
  // Red.
  const similar = [{ t: "Dark Red" }, { t: "Red" }];
  expect(typed({ items: similar, valueField: "t", forceSelection: true }, "red")).toBe("Red");
});

test("a list with a page size goes on page by page; what is looked up is loaded so", async () => {
  const field = combo({ value: "c", pageSize: 2 });
  field.expand();
  // The list opens on the page of the chosen item: Cherry is third, thus alone on page 2.
  expect([shown(field), field.list?.hasNextPage]).toEqual([["Cherry"], false]);
  field.showPage(1);
  press(field, "Enter");
  expect(field.value).toBe("b");

  const pages = [[items[0], items[1]], [items[2]]];
  const query = async (_: string, page: number) => pages[page - 1];
  const remote = combo({ items: [], query, queryDelay: 0, minChars: 1, pageSize: 2 });
  remote.enterText("a");
  await vi.waitFor(() => expect(remote.list?.hasNextPage).toBe(true));
  // Asks again for the last text, "a". The answer replaces the items, so only Cherry is left.
  remote.showPage(2);
  await vi.waitFor(() => expect(shown(remote)).toEqual(["Cherry"]));
  expect([remote.list?.page, remote.list?.hasNextPage]).toEqual([2, false]);
});

test("Ctrl+A chooses all that the list shows where several can be chosen, and selects the text that is being typed", () => {
  const selectAll = { key: "a", ctrlKey: true } as KeyboardEvent;
  const field = combo({ multiSelect: true, value: ["c"] });
  field.enterText("an");
  expect([field.keyDown(selectAll), field.value]).toEqual([true, ["c"]]);
  field.enterText("");
  field.expand();
  // False means that the list has used the key. New values follow those already chosen, in list
  // order: c, then b and a.
  expect([field.keyDown(selectAll), field.value]).toEqual([false, ["c", "b", "a"]]);
  const single = combo();
  single.expand();
  expect([single.keyDown(selectAll), single.value]).toEqual([true, null]);
});

test("a lookup field has no list: a press or key asks for the search window, two at once only for one", async () => {
  const clock = new ManualClock();
  setClock(clock);
  const asked = vi.fn();
  const field = combo({ isLookup: true });
  field.on("advancedSearchClicked", asked);
  field.expand();
  field.onTriggerClick();
  field.onTriggerClick();
  await clock.advance(1);
  expect(asked).toHaveBeenCalledOnce();
  expect([field.isExpanded, field.editable, field.emptyText]).toEqual([false, false, "Select..."]);
  for (const key of ["Enter", "ArrowDown", " "]) {
    press(field, key);
    // Time must pass between the keys, or they could count as one request like the two clicks
    // above.
    await clock.advance(1);
  }
  expect(asked).toHaveBeenCalledTimes(4);

  const both = combo({ hasAdvancedSearch: true });
  expect(both.buttons.map(({ id }) => id)).toEqual(["search", "picker"]);
  both.set({ readOnly: true });
  expect(both.buttons).toEqual([]);
  setClock();
});

test("where nothing can be typed, letters go to what they begin, and Space opens and picks", () => {
  const field = combo({ editable: false });
  press(field, "c");
  expect(field.list?.highlighted).toBe(items[2]);
  // The first Space picks Cherry and closes the list, the second opens it again, and Enter takes
  // Banana.
  press(field, " ", " ", "b", "Enter");
  expect([field.value, field.isExpanded]).toEqual(["b", false]);
});

test("where nothing can be typed, letters that follow one another quickly are one text", async () => {
  const clock = new ManualClock();
  setClock(clock);
  // Shared beginnings and blanks inside texts are the hard cases: the Space in "Not checked" must
  // count as a letter, not as a pick.
  const texts = ["", "All", "Own", "Ownerless", "Not checked", "Not applicable", "No"];
  const reached = (value: string, typed: string, end = "Tab") => {
    const field = combo({ editable: false, items: texts.map((t) => ({ t, v: t })), value });
    press(field, ...typed, end);
    return field.value;
  };
  for (const text of texts.slice(1)) for (const value of texts) expect(reached(value, text)).toBe(text);
  for (const text of texts.slice(1)) expect(reached("", text, " ")).toBe(text);
  expect([reached("Own", "Assigned"), reached("Own", "Assigned", "Enter")]).toEqual(["Own", "Own"]);
  // From Not checked, the first n goes to Not applicable and the second to No.
  expect(reached("Not checked", "nn")).toBe("No"); // the same letter again goes on

  const field = combo({ editable: false, items: texts.map((t) => ({ t, v: t })) });
  press(field, "N");
  // After this pause O begins a new text. Without it, "NO" would reach No instead of Own.
  await clock.advance(1000);
  press(field, "O", "Enter");
  expect(field.value).toBe("Own");

  const graded = combo({
    editable: false,
    items: ["A", "A+", "AB", "B"].map((t) => ({ t, v: t })),
    value: "A+",
  });
  // From A+, the letter goes first to the item that is exactly A, then on through A+ and AB and
  // round to A again, passing over B.
  for (const text of ["A", "A+", "AB", "A"]) {
    press(graded, "A");
    expect(graded.list?.highlighted).toMatchObject({ t: text });
    await clock.advance(1000);
  }
  setClock();
});
