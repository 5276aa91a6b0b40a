/*
 * Puts number fields through what a user does (enter, type, leave), then compares the stored
 * value, the shown text and the first error. The order counts: an editable field shows its format
 * only outside enter and leave, and typed text is judged once the field is left. The separators
 * are one shared object that fields read anew at each use, so a test can change them under an
 * existing field.
 */
import { observable } from "mobx";
import { afterEach, expect, test } from "vitest";
import { ManualClock, setClock } from "../../base/dates/clock";
import { separators } from "../../base/numbers/numberFormat";
import { createStored } from "../Component";
import { bindField } from "./bindField";
import "./NumberField";

// Without this, a decimal comma set by one test would change how the next ones read and show
// numbers.
afterEach(() => Object.assign(separators, { decimal: ".", thousands: "," }));

test("letters stay in sight: without them, 1x3 would be 13", () => {
  expect(createStored("numberfield", {}).accepts("x")).toBe(true);
});

// Leaving an untouched field must not write the rounded text back: 1234.567 survives being shown
// as 1,234.57. Typed text is rounded to the default two places, so 2,000.999 is stored as 2001.
test("shows its format, and the plain number while it is edited", () => {
  const field = createStored("numberfield", { format: "0,000.00", value: 1234.567 });
  expect(field.text).toBe("1,234.57");
  field.enter();
  expect(field.text).toBe("1234.567");
  field.leave();
  expect(field.value).toBe(1234.567);
  field.enter();
  field.enterText("2,000.999");
  field.leave();
  expect([field.value, field.text]).toEqual([2001, "2,001.00"]);
});

// The format stays even after enter, so copyOf works from its marks: it drops the point of
// 1.234,57 and turns the comma into the user's decimal point.
test("a read-only number keeps its digits and is copied as programs read it", () => {
  const field = createStored("numberfield", { format: "0.000,00", value: 1234.567, readOnly: true });
  field.enter();
  expect([field.text, field.copyOf("1.234,57")]).toEqual(["1.234,57", "1234.57"]);
  field.leave();
  expect(field.value).toBe(1234.567);
});

test.each([
  [{}, 10 / 3, "3.33"],
  [{ decimalPrecision: 4 }, 0.1 + 0.2, "0.3"],
  [{ allowDecimals: false, format: "0,000.00" }, 1234.5, "1,235"],
  [{ allowDecimals: false, format: "0,000" }, 1234, "1234"],
  [{ decimalPrecision: 0, format: "0,000" }, 12, "12"],
])("with %j, the result %d is shown as %s and keeps its digits", (settings, value, text) => {
  const field = createStored("numberfield", { ...settings, value });
  expect([field.text, field.value]).toEqual([text, value]);
});

test("follows the user's separators when they change", () => {
  const field = createStored("numberfield", { value: 1.5 });
  Object.assign(separators, { decimal: ",", thousands: "." });
  expect(field.text).toBe("1,5");
  field.enter();
  field.enterText("2,25");
  field.leave();
  expect(field.value).toBe(2.25);
});

// A number outside its limits is still stored, along with its error. The length is checked on the
// plain digits: 12345 fits in five characters, although the format adds marks and zeros.
test.each([
  [{}, "abc", null, "This is no number."],
  [{}, "", null, undefined],
  [{}, "1e3", 1000, undefined],
  [{}, "1x3", null, "This is no number."],
  [{}, "12,5", null, "This is no number. Do you mean 12.5?"],
  [{ decimalPrecision: 0 }, "2.5", 3, undefined],
  [{ allowDecimals: false, format: "0" }, "12.4", 12, undefined],
  [{ minValue: 5 }, "4", 4, "At least 5"],
  [{ maxValue: "5" }, "6", 6, "At most 5"],
  [{ maxValue: 5 }, "6", 6, "At most 5"],
  [{ maxLength: 5, format: "0,000.00" }, "12345", 12345, undefined],
  [{ maxLength: 5, format: "0,000.00" }, "123456", 123456, "At most 5 characters"],
])("with %j, the text %j gives %s", (settings, text, value, error) => {
  const field = createStored("numberfield", settings);
  field.enter();
  field.enterText(text);
  field.leave();
  expect([field.value, field.activeErrors[0]]).toEqual([value, error]);
});

// With room for two decimals, the doubt comes from the format alone: its decimal point is this
// user's thousands mark. So 1.234 gives null, while 1.234.567 and 1.234,5 can be read in one way
// only.
test.each([
  ["1.234,5", 1234.5],
  ["1.234.567", 1234567],
  ["1,5", 1.5],
  ["1.234", null],
])("a user with a decimal comma types %s where the format has a point", (text, value) => {
  Object.assign(separators, { decimal: ",", thousands: "." });
  const field = createStored("numberfield", { format: "0,000.00" });
  field.enter();
  field.enterText(text);
  field.leave();
  expect(field.value).toBe(value);
});

// A single mark before three digits is the hard case: 1.250 is asked about with room for three
// decimals, but is 1250 with room for two. No group of thousands follows a lone 0, so 0.125 is a
// fraction, rounded to 0 where no decimals fit.
test.each([
  [",", 3, "1.250", null, "This is no number. Do you mean 1,25 or 1250?"],
  [",", 3, "1.250,5", 1250.5, undefined],
  [",", 3, "0.125", 0.125, undefined],
  [",", 2, "1.250", 1250, undefined],
  [",", 0, "12,000", null, "This is no number. Do you mean 12000 or 12?"],
  [".", 0, "12.000", null, "This is no number. Do you mean 12 or 12000?"],
  [".", 0, "0.125", 0, undefined],
  [".", 2, "2.385", 2.39, undefined],
  [".", 3, "2.385", 2.385, undefined],
])(
  "a user whose decimal mark is '%s' types, with room for %i decimals, %s",
  (decimal, decimalPrecision, text, value, error) => {
    Object.assign(separators, { decimal, thousands: decimal === "," ? "." : "," });
    const field = createStored("numberfield", { decimalPrecision });
    field.enter();
    field.enterText(text);
    field.leave();
    expect([field.value, field.activeErrors[0]]).toEqual([value, error]);
  },
);

test("what is no number stays to be mended", () => {
  const field = createStored("numberfield", { value: 3 });
  field.enter();
  field.enterText("3 kg");
  field.leave();
  expect(field.text).toBe("3 kg");
  field.setValue(4);
  expect([field.text, field.isValid()]).toEqual(["4", true]);
});

test("a number that is bound to a model can be typed slowly", async () => {
  const time = new ManualClock();
  setClock(time);
  const model = observable({ amount: 0 });
  const field = createStored("numberfield");
  const end = bindField(field, model, "amount");
  field.enter();
  field.enterText("1.");
  await time.advance(300);
  // The 1 has reached the model, but must not come back and redraw the field: if the point
  // vanished, typing on to 1.5 would give 15.
  expect([model.amount, field.text]).toEqual([1, "1."]);
  field.leave();
  expect(field.text).toBe("1");
  end();
  setClock();
});
