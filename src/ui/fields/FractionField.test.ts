/*
 * Takes text through enter, enterText and leave, as a user would, and compares the value and text
 * that the field has afterwards.
 */
import { expect, test } from "vitest";
import { create } from "../Component";
import "./FractionField";

// The value of 1/3 is cut to 12 decimals, and is still shown as 1/3.
test.each([
  ["3/8", 0.375, "3/8"],
  ["-1 1/2", -1.5, "-1 1/2"],
  ["1/3", 0.333333333333, "1/3"],
  ["2.5", 2.5, "2 1/2"],
  ["0", 0, "0"],
])("%s is taken, and shown again", (text, value, shown) => {
  const field = create("vexo-fractionfield");
  field.enter();
  field.enterText(text);
  field.leave();
  expect([field.value, field.text]).toEqual([value, shown]);
});

test("decimals are shown where they are wanted; what is no number stays and is told of", () => {
  const field = create("vexo-fractionfield", { value: 0.375 });
  field.set({ showDecimal: true });
  expect(field.text).toBe("0.375");
  // Typed text may not have two spaces before the fraction.
  for (const text of ["1  1/2", "1/0"]) {
    field.enterText(text);
    field.leave();
    expect([field.validate(), field.text]).toEqual([false, text]);
  }
});
