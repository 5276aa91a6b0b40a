/*
 * Drives groups of boxes undrawn, in both directions: a pressed box changes what its group holds,
 * and a value, text or item list given to the group changes which boxes are checked.
 */
import { expect, test } from "vitest";
import { create } from "../Component";
import "./CheckboxGroup";

const items = [
  { boxLabel: "A", keyName: "a", key: "k1" },
  { boxLabel: "B", keyName: "b", key: "k2" },
];

test("choosing a radio button takes the others back, and each tells of it", () => {
  const group = create("radiogroup", { items, value: "a" });
  const [a, b] = group.children;
  const told: unknown[] = [];
  for (const field of [group, a, b]) field.on("change", (one, value) => told.push([one, value]));
  b.toggle();
  // A radio button that is already chosen ignores the press, so this adds nothing to what is told.
  b.toggle();
  expect([a.value, b.value, group.value]).toEqual([false, true, "b"]);
  // The group listened to b first, so it clears a and takes "b" before this test's own listener on
  // b runs.
  expect(told).toEqual([
    [a, false],
    [group, "b"],
    [b, true],
  ]);
  group.setValue("a");
  expect([a.value, b.value]).toEqual([true, false]);
});

test("radio buttons without names exclude each other, too", () => {
  const group = create("radiogroup", { items: [{ key: "k1" }, { key: "k2" }], allowBlank: false });
  const [first, second] = group.children;
  expect(group.isValid()).toBe(false);
  first.toggle();
  second.toggle();
  // Without a name the choice reads as null, yet the group counts as filled because it looks at
  // its boxes and not at its value.
  expect([first.value, second.value, group.value, group.isValid()]).toEqual([false, true, null, true]);
});

test.each([
  ["good", true, [true, false], "g"],
  ["g", true, [true, false], "g"],
  ["Bad", true, [false, true], null],
  ["Ugly", false, [false, false], null],
])("of radio buttons, the text %j chooses the one with this label or name", (text, fits, checked, value) => {
  const items = [
    { boxLabel: "<b>Good</b>", keyName: "g" },
    { boxLabel: "Bad", key: "k" },
  ];
  const group = create("radiogroup", { items });
  expect(group.paste(text)).toBe(fits);
  expect([group.children.map((box) => box.value), group.value]).toEqual([checked, value]);
});

test("a group of boxes lists what the checked ones stand for", () => {
  const sizes = ["s", "m", "l"].map((inputValue) => ({ inputValue }));
  const group = create("checkboxgroup", { items: sizes, value: ["s"] });
  group.children[2].toggle();
  expect(group.value).toEqual(["s", "l"]);
  group.setValue([]);
  expect(group.children.map(({ value }) => value)).toEqual([false, false, false]);
  group.setValue(["l"]);
  // The value outlives the old boxes and checks the new "l", so pressing "xl" adds to it.
  group.set({ items: [{ inputValue: "l" }, { inputValue: "xl" }] });
  group.children[1].toggle();
  expect(group.value).toEqual(["l", "xl"]);
});
