/*
 * Drives the fields that pick from a list, flat or as a tree, as a user would: text and keys go
 * straight to the field object, and its value, choice, texts, errors or list rows are read
 * afterwards. Nothing is rendered. The imports without names register the types that create looks
 * up by name, so a type used here has to be loaded by one of them. Where a test types text, the
 * field has been entered before, and leaving it can turn that text into a tag.
 */
import { expect, test } from "vitest";
import { create, type Settings } from "../Component";
import "./EnumField";
import "./MultiSelect";
import "./Tag";
import "./TreeCombo";
import type { ComboBox } from "./ComboBox";

const items = [
  { t: "Red", v: "r" },
  { t: "Green", v: "g" },
];

/**
 * The event holds nothing but its key, so its repeat flag is undefined and Backspace counts as
 * pressed anew, not as held down.
 */
function press(field: ComboBox, ...keys: string[]) {
  for (const key of keys) field.keyDown({ key } as KeyboardEvent);
}

/**
 * The settings are spread last, so a test can replace the items, or pass valueField as undefined
 * to make the text itself the value.
 */
function tag(settings: Settings = {}) {
  const field = create("vexo-tagfield", { items, valueField: "v", ...settings });
  field.enter();
  return field;
}

test("a form's tags are rows with their texts, however they are given", () => {
  const rows = [
    { _: "r", "_-display": "Red" },
    { _: "g", "_-display": "Green" },
  ];
  // Bare values get their text from the list: "r" becomes a row with "Red" beside it.
  expect(tag({ value: ["r", "g"] }).value).toEqual(rows);
  expect(tag({ value: rows }).chosen).toEqual(["r", "g"]);
  expect(tag({ value: [{ _: { v: "x", t: "Old" } }] }).textOf("x")).toBe("Old");
  // Without a value field, value and text are the same, so the row stores no separate text.
  expect(tag({ value: ["Red"], valueField: undefined }).value).toEqual([{ _: "Red" }]);
});

test.each([
  [{}, ["r", "own"]],
  [{ forceSelection: true }, ["r"]],
])("with %j, typed text becomes a tag on Enter and on leaving", (settings, chosen) => {
  // Both ways of ending run on a fresh field. With forceSelection, init switches both createNew
  // settings off, so "own", which names no item, adds nothing.
  for (const end of [(field: ComboBox) => press(field, "Enter"), (field: ComboBox) => field.leave()]) {
    const field = tag({ value: ["r"], ...settings });
    field.enterText("own");
    end(field);
    expect(field.chosen).toEqual(chosen);
  }
});

test("a typed text that names an item is taken on leaving where only the list counts, several where a mark separates them", () => {
  const listed = tag({ value: ["r"], forceSelection: true });
  listed.enterText("green ");
  listed.leave();
  expect(listed.chosen).toEqual(["r", "g"]);
  // Three parts come out of the split, and the blank before the second is trimmed. The address
  // that occurs twice is kept once, because the choice goes through a Set.
  const separated = create("tagfield", { createNewOnBlur: true, splitTyped: (text) => text.split(/[,;]/) });
  separated.enter();
  separated.enterText("a@vexo.example, b@vexo.example; a@vexo.example ");
  separated.leave();
  expect(separated.value).toEqual(["a@vexo.example", "b@vexo.example"]);
});

test("where only the list counts, commas part its items; a form's field keeps what names none until it is mended", () => {
  const pages = [{ t: "Findings" }, { t: "Order" }, { t: "Notes, Photos" }];
  const leftWith = (text: string, refusesUnlisted: boolean) => {
    const field = create("tagfield", { items: pages, forceSelection: true, refusesUnlisted });
    field.enter();
    field.enterText(text);
    field.leave();
    return [field.value, field.text, field.getErrors()];
  };
  // The whole text names no item, so it is split at the comma and both parts are found.
  expect(leftWith("findings, Order", true)).toEqual([["Findings", "Order"], "", []]);
  // Here the whole text is looked up first and names an item, so its comma doesn't split it.
  expect(leftWith("Notes, Photos", true)).toEqual([["Notes, Photos"], "", []]);
  expect(leftWith("Find, Order", true)).toEqual([["Findings", "Order"], "", []]);
  // "Order" is taken, while "Finds" goes back into the input with an error. Without
  // refusesUnlisted, as in the next case, leaving clears it.
  expect(leftWith("Finds, Order", true)).toEqual([["Order"], "Finds", ["Not in the list"]]);
  expect(leftWith("Finds, Order", false)).toEqual([["Order"], "", []]);
});

test.each(["combo", "vexo-treecombo", "vexo-tagfield"] as const)(
  "in a %s, Tab takes the beginning of what is chosen already as that",
  (type) => {
    // A tag field holds a list, the other two a single value, yet chosen is a list for all three.
    // In the tag field, taking "r" again must not add it twice.
    const value = type === "vexo-tagfield" ? ["r"] : "r";
    const field = create(type, {
      items,
      valueField: "v",
      value,
      forceSelection: true,
      refusesUnlisted: true,
    });
    field.enter();
    field.enterText("Re");
    press(field, "Tab");
    field.leave();
    expect([field.chosen, field.typedText, field.activeErrors]).toEqual([["r"], undefined, []]);
  },
);

test("each line that is pasted is a tag", () => {
  const field = tag();
  field.enterText("own");
  // One line is refused, since a paste needs at least two texts that aren't blank. The second
  // paste has two, "Red" and "Sea, blue", and its empty line is dropped.
  expect([field.pasteTags("Blue\n"), field.pasteTags("Red\nSea, blue\r\n\n")]).toEqual([false, true]);
  // The text typed before the paste comes first. "Red" turns into the value of its item, and "Sea,
  // blue" stays whole because any text can be a tag here.
  expect(field.chosen).toEqual(["own", "r", "Sea, blue"]);
});

test("each choice is judged by itself", () => {
  // The texts are judged, not the stored values: "Red" has 3 characters and "Green" 5. A limit of
  // 5 passes although both together are longer, and a limit of 4 refuses "Green".
  const errors = [{ maxLength: 5 }, { regex: "^[A-Z][a-z]+$" }, { maxLength: 4 }].map((limits) =>
    tag({ value: ["r", "g"], ...limits }).getErrors(),
  );
  expect(errors).toEqual([[], [], ["At most 4 characters"]]);
});

test("hidden texts may be equal, and each can be taken away by itself", () => {
  const field = create("tagfield", { createNewOnEnter: true, masksTags: true });
  field.enter();
  for (const text of ["vexo", "secret", "vexo"]) {
    field.enterText(text);
    press(field, "Enter");
  }
  expect(field.value).toEqual(["vexo", "secret", "vexo"]);
  // Tags go by their place in the list. By value, both equal ones would disappear at once.
  field.removeTag(0);
  expect(field.value).toEqual(["secret", "vexo"]);
});

test("Backspace takes the last tag away, a new filter those that it doesn't offer, a new list none", () => {
  // "x" is in no list, but it stays as given until Backspace takes it away as the last tag.
  const field = tag({ value: ["r", "g", "x"], forceSelection: true });
  press(field, "Backspace");
  // The new list lacks "r", which still stays chosen. Only the change of filterValue below starts
  // the check that drops it.
  field.set({ items: [{ ...items[1], f: "cold" }] });
  expect(field.chosen).toEqual(["r", "g"]);
  field.set({ filterValue: "cold" });
  expect(field.chosen).toEqual(["g"]);
});

test("Tab leaves what was taken away as it is, and takes what the keys or a typed text have found", () => {
  // Each case starts on a fresh field with "r" chosen and its list open, and ends with Tab. What
  // differs is whether the work before it gave Tab something to take.
  const chosenAfter = (work: (field: ComboBox) => void) => {
    const field = create("vexo-multiselect", { items, valueField: "v", value: ["r"], editable: false });
    field.enter();
    field.expand();
    work(field);
    press(field, "Tab");
    return field.chosen;
  };
  expect(chosenAfter((field) => field.pick(items[0]))).toEqual([]);
  expect(chosenAfter((field) => press(field, "Backspace"))).toEqual([]);
  expect(chosenAfter((field) => press(field, "ArrowDown", "ArrowUp", " "))).toEqual([]);
  expect(chosenAfter((field) => press(field, "Enter"))).toEqual(["r"]);
  expect(chosenAfter((field) => press(field, "ArrowDown", "Enter", "Enter"))).toEqual(["r"]);
  // A repeated event stands for a key held down. It may delete typed text, but it must not run on
  // into the tags.
  expect(chosenAfter((field) => field.keyDown({ key: "Backspace", repeat: true } as KeyboardEvent))).toEqual([
    "r",
  ]);
  // The arrow starts from the chosen item, so one step down reaches "Green", and Tab adds it.
  expect(chosenAfter((field) => press(field, "ArrowDown"))).toEqual(["r", "g"]);
  expect(chosenAfter((field) => field.enterText("gre"))).toEqual(["r", "g"]);
});

test("the empty item of a list is no tag", () => {
  const field = tag({ items: [{ t: "" }, ...items] });
  expect(field.offeredItems).toEqual(items);
});

test("chosen items can leave the list", () => {
  const field = create("tagfield", { items, valueField: "v", filterPickList: true, value: ["r"] });
  field.expand();
  // With filterPickList, the chosen "Red" is no longer offered, which leaves one row.
  expect(field.list?.rows.map(({ item }) => item)).toEqual([items[1]]);
  // Enter picks nothing in a plain tagfield whose createNewOnEnter is off, so the value stays as
  // it was.
  press(field, "ArrowDown", "Enter");
  expect(field.value).toEqual(["r"]);
});

test("flags are one number", () => {
  const flags = [1, 2, 4, 8].map((v) => ({ t: `Flag ${v}`, v }));
  // 13 is 1 + 4 + 8, so three flags are chosen and 2 is not.
  const field = create("vexo-enumfield", { items: flags, valueField: "v", value: 13 });
  expect(field.chosen).toEqual([1, 4, 8]);
  field.setValue(0);
  // With no flag set the value is null, not 0. Picking 8 and then 2 gives 10.
  expect([field.value, field.chosen]).toEqual([null, []]);
  for (const item of [flags[3], flags[1]]) field.pick(item);
  expect(field.value).toBe(10);
});

test("a multi-select says as much of its choice as it is told to", () => {
  const field = create("vexo-multiselect", { items, valueField: "v", value: ["r", "g"] });
  const texts = ["none", "names", "count"].map((summary) => {
    field.set({ summary });
    return field.summaryText;
  });
  expect(texts).toEqual(["", "Red, Green", "Red +1"]);
});

const tree = [
  { t: "Europe", items: [{ t: "France" }, { t: "Alps", items: [{ t: "Switzerland" }] }] },
  { t: "Asia", items: [{ t: "Japan" }] },
];

/**
 * One dash stands for each level of depth, so "--Switzerland" lies two branches down. The result
 * is undefined while there is no list.
 */
function lines(field: ComboBox) {
  return field.list?.rows.map(({ item, depth }) => "-".repeat(depth) + field.itemText(item));
}

test("a tree opens at the choice, and shows what matches under its branches", () => {
  const field = create("vexo-treecombo", { items: tree, value: "Switzerland" });
  field.enter();
  field.expand();
  // The branches above the choice are open and "Asia" stays closed.
  expect(lines(field)).toEqual(["Europe", "-France", "-Alps", "--Switzerland", "Asia"]);
  field.enterText("jap");
  expect(lines(field)).toEqual(["Asia", "-Japan"]);
  press(field, "Enter");
  expect(field.value).toBe("Japan");
  field.enterText("s"); // the first match is a branch, which can't be chosen
  press(field, "Enter");
  expect(field.value).toBe("Switzerland");
});

test("a branch opens and closes, unless it can be chosen itself", () => {
  const field = create("vexo-treecombo", { items: tree });
  field.enter();
  field.expand();
  field.pick(tree[1]);
  expect([field.value, lines(field)]).toEqual([null, ["Europe", "Asia", "-Japan"]]);
  field.set({ allowParentSelection: true });
  field.pick(tree[1]);
  expect(field.value).toBe("Asia");
});

test("the keyboard opens a branch and goes on into it", () => {
  const field = create("vexo-treecombo", { items: tree });
  field.enter();
  // Up from the first row goes round to the last one, so Enter opens "Asia".
  press(field, "ArrowDown", "ArrowUp", "Enter");
  expect(lines(field)).toEqual(["Europe", "Asia", "-Japan"]);
  press(field, "ArrowDown", "Enter");
  expect([field.value, field.isExpanded]).toEqual(["Japan", false]);
});

test("Space toggles a tree's item while nothing is typed", () => {
  const field = create("vexo-treetagfield", { items: tree });
  field.enter();
  field.expand();
  field.list?.toggle(tree[1]);
  // Going up wraps to the last row, "Japan", which is there only because its branch was opened
  // above.
  press(field, "ArrowUp", " ");
  expect(field.chosen).toEqual(["Japan"]);

  const places = ["New Delhi", "New York"].map((t) => ({ t }));
  const closed = create("vexo-treetagfield", { items: places, editable: false });
  closed.enter();
  // Spreading the string gives one key per character. The blank inside the name goes on with the
  // search, and the one after it picks the item.
  press(closed, ..."New York", " ");
  expect(closed.chosen).toEqual(["New York"]);
});
