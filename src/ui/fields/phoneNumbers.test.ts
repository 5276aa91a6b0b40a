/*
 * Types numbers into number fields as on an iPhone and checks the values that come out. The
 * separators are one shared object that the tests change in place, so they are put back after each
 * test. A typed text is read only after `flush`.
 */
import { afterEach, expect, test, vi } from "vitest";
import { separators } from "../../base/numbers/numberFormat";
import { create } from "../Component";
import "./NumberField";

vi.mock("./device", () => ({ isMobile: true, isIOS: true, KEYBOARD_TIME: 300 }));
afterEach(() => Object.assign(separators, { decimal: ".", thousands: "," }));

test.each([
  [",", "0,125", 0.125],
  [",", "1,234", 1.234],
  [",", "1.234", 1.234],
  [",", "1.250,5", 1250.5],
  [".", "-2,5", -2.5],
  [".", "1,234", 1.234],
  [".", "1,250.5", 1250.5],
  [".", "1,2,3", null],
])("on a phone, a user whose decimal separator is '%s' types %s", (decimal, text, value) => {
  Object.assign(separators, { decimal, thousands: decimal === "," ? "." : "," });
  const field = create("numberfield", { decimalPrecision: 3 });
  field.enterText(text);
  field.flush();
  expect([field.inputType, field.inputMode, field.value]).toEqual(["text", "decimal", value]);
});

// Without decimals, the other separator parts thousands: "12.500" gives 12500, but "1.5" has no
// group of three digits and gives null.
test.each([
  [",", "12.500", 12_500],
  [".", "12,500", 12_500],
  [",", "1.5", null],
])("a number without decimals, typed where the decimal separator is '%s': %s", (decimal, text, value) => {
  Object.assign(separators, { decimal, thousands: decimal === "," ? "." : "," });
  const field = create("numberfield", { decimalPrecision: 0 });
  field.enterText(text);
  field.flush();
  expect(field.value).toBe(value);
});

test("the iPhone's keyboard for numbers has no minus sign: the field has it, until it is left", () => {
  const field = create("numberfield", { value: 12 });
  const press = () => field.buttons.find(({ id }) => id === "sign")?.press(field);
  field.enter();
  press();
  field.flush();
  expect(field.value).toBe(-12);
  // Back to 12, so that the next press adds a sign again: the selection from 0 to 2 then moves by
  // one, to 1 and 3.
  press();
  const input = { selectionStart: 0, selectionEnd: 2, setSelectionRange: vi.fn() };
  field.element = { querySelector: () => input } as unknown as HTMLElement;
  press();
  expect(input.setSelectionRange).toHaveBeenCalledWith(1, 3); // what is typed next stays behind the sign
  press();
  field.leave();
  expect([field.value, field.buttons]).toEqual([12, []]);
});
