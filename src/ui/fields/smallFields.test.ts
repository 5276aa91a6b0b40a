/*
 * Creates small fields by their type names and checks them without drawing anything. Settings go
 * in, and the derived text, value, position or errors are compared. The bare imports are there for
 * their effect: they make the types known to `createStored`.
 */
import { expect, test } from "vitest";
import { createStored, type Settings } from "../Component";
import "./ColorField";
import "./Counter";
import "./InfoField";
import "./Slider";

// Numbers in a path count from 0, shown ones from 1 unless `startCount` says otherwise: the last
// number 4 gives "5", or 4 + 10 = "14". With `fullPath`, each number of the path is shown: 0 and 4
// give "1.5".
test.each([
  [{ keyPath: "rooms.2.", suffix: "." }, "3."],
  [{ keyPath: "rooms.0.walls.4." }, "5"],
  [{ keyPath: "rooms.0.walls.4.", fullPath: true }, "1.5"],
  [{ keyPath: "rooms.0.walls.4.", startCount: 10 }, "14"],
  [{ prefix: "No " }, "No Not valid"],
  [{ fullPath: true }, ""],
])("a counter with %j shows %j", (settings, text) => {
  expect(createStored("counter", settings).text).toBe(text);
});

test("a counter that stores its text tells each new one", () => {
  const told: unknown[] = [];
  const counter = createStored("counter", { keyPath: "rooms.2.", saveValue: true });
  counter.on("change", (_, text, before) => told.push([before, text]));
  // The listener came after creation, so only the step from "3" to "2" is told.
  counter.set({ keyPath: "rooms.1." });
  expect(told).toEqual([["3", "2"]]);
});

test("an info field shows its tip in the language of the linked list", () => {
  const info = createStored("infofield", { value: "red" });
  expect(info.text).toBe("red");
  // The value stays "red", in other case and only a part of "Red wine", yet linking the list is
  // enough to change the text.
  info.linkedComponent = createStored("combo", {
    translated: true,
    items: [{ ot: "Red wine", t: "Rotwein" }],
  });
  expect(info.text).toBe("Rotwein");
  info.setValue("");
  expect(info.text).toBe("");
});

test.each([
  ["#abc", true],
  ["#36c5E7", true],
  ["#abcd", false],
  ["red", false],
])("the colour %s is valid: %s", (value, valid) => {
  expect(createStored("vexo-colorfield", { value }).isValid()).toBe(valid);
});

test("a colour is picked from the palette only", () => {
  const field = createStored("vexo-colorfield", { colors: ["365AE7"] } satisfies Settings);
  // This colour isn't in the palette, so the pick changes nothing. The stored value has a "#"
  // before it, the palette's own entries don't.
  field.pick("FFFFFF");
  field.pick("365AE7");
  expect([field.value, field.picked]).toEqual(["#365AE7", "365AE7"]);
  const keyboard = createStored("vexo-colorfield");
  for (const key of ["ArrowDown", "ArrowDown", "ArrowRight", "ArrowDown", "ArrowLeft", "Enter"])
    keyboard.keyDown({ key } as KeyboardEvent);
  expect([keyboard.value, keyboard.isExpanded]).toEqual([`#${keyboard.colors[6]}`, false]);
});

test.each([
  [7, 0.7, []],
  [15, 1, ["At most 10"]],
  [-3, 0, ["At least 0"]],
])("a slider shows %d as it is; its thumb stays between the ends", (value, position, errors) => {
  // The value isn't cut to the range: 15 of at most 10 stays 15 and gives an error, while the
  // position stops at 1.
  const slider = createStored("touchslider", { maxValue: 10, value });
  expect([slider.value, slider.shownNumber, slider.position]).toEqual([value, String(value), position]);
  expect(slider.getErrors()).toEqual(errors);
  // Read-only, the slider is valid even with a number out of range.
  slider.set({ readOnly: true });
  expect(slider.isValid()).toBe(true);
});

test.each(["textfield", "combo"] as const)(
  "a %s parts the lines of a longer text, and keeps them",
  (xtype) => {
    // The value has 16 characters, the shown text 15: without its last line break it just fits
    // `maxLength`.
    const field = createStored(xtype, { value: "Lot 1\n2 cartons\n", maxLength: 15 });
    expect(field.isValid()).toBe(true);
    expect(field.text).toBe("Lot 1 2 cartons");
    field.enter();
    // The extra character is typed and taken back. As the text is then the shown one again,
    // leaving keeps the value with its line breaks, not the flattened text.
    field.enterText("Lot 1 2 cartons!");
    field.enterText("Lot 1 2 cartons");
    field.leave();
    expect(field.value).toBe("Lot 1\n2 cartons\n");
  },
);
