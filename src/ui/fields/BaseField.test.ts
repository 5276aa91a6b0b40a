/*
 * Drives text fields through the methods that stand for a user's actions, without drawing them,
 * and checks their text, value, errors and lock. Each test gets a new manual clock, so a pause in
 * typing passes only when the test advances it. `textField` records the changes of its field in
 * `heard`, which is emptied before each test.
 */
import { afterEach, beforeEach, expect, onTestFinished, test } from "vitest";
import { ManualClock, setClock } from "../../base/dates/clock";
import { separators } from "../../base/numbers/numberFormat";
import { create, type Settings } from "../Component";
import type { TextField } from "./TextField";
import "./TextField";

let time: ManualClock;
let heard: unknown[];

beforeEach(() => {
  time = new ManualClock();
  setClock(time);
  heard = [];
});
afterEach(() => setClock());

function textField(settings: Settings = {}): TextField {
  const field = create("textfield", settings);
  // Each entry reads from old to new. A value given in the settings isn't heard, since the field
  // is created before anyone listens.
  field.on("change", (_, value, before) => heard.push([before, value]));
  return field;
}

test("a result of a formula is shown with the user's decimal separator and without its tail of digits", async () => {
  Object.assign(separators, { decimal: ",", thousands: "." });
  // The separators are one shared object that is changed in place. Registered before the checks,
  // this puts them back even when the test fails.
  onTestFinished(() => void Object.assign(separators, { decimal: ".", thousands: "," }));
  // In floating point this is 1.2100000000000002; the field must end with a plain 1.21.
  const field = textField({ value: 1.1 * 1.1 });
  field.enter();
  // Each text gets its own pause, so the first has become the value before the second is typed.
  for (const text of ["1,219", "1,21"]) {
    field.enterText(text);
    await time.advance(300);
  }
  expect([field.text, field.value]).toEqual(["1,21", 1.21]);
});

test("typing counts as a change after a pause, leaving and destroying the field at once", async () => {
  const field = textField();
  field.enter();
  field.enterText("He");
  await time.advance(200);
  field.enterText("Hel");
  // The pause starts anew with each text: 499 have passed since "He" but only 299 since "Hel", so
  // nothing is heard yet, and "He" never is.
  await time.advance(299);
  expect(heard).toEqual([]);
  await time.advance(1);
  field.enterText("Hello");
  // The clock stands still from here on, so the last two changes can only come from leaving and
  // destroying.
  field.leave();
  field.enter();
  field.enterText("Hello!");
  field.destroy();
  expect(heard).toEqual([
    ["", "Hel"],
    ["Hel", "Hello"],
    ["Hello", "Hello!"],
  ]);
});

test("where no pause is asked for, each key counts before the next one", () => {
  const field = textField({ checkChangeBuffer: 0 });
  field.enterText("H");
  expect(field.value).toBe("H");
});

test("a value that comes back from where it was reported doesn't take what was typed since", async () => {
  const field = textField();
  field.enterText("Hel");
  await time.advance(300);
  field.enterText("Hello");
  // "Hel" is what the field last reported, so the "Hello" still waiting stays. "Bye" is new and
  // replaces it, and the pause after it shows that "Hello" doesn't come through later.
  field.setValue("Hel");
  expect(field.text).toBe("Hello");
  field.setValue("Bye");
  await time.advance(300);
  expect([field.text, field.value]).toEqual(["Bye", "Bye"]);
});

test("a right value locks the field when it is left, or at once where nobody is in it", async () => {
  const typed = textField({ lockOnChange: true });
  typed.enter();
  typed.enterText("Hel");
  await time.advance(300);
  // The value has counted by now, but the user is still in the field, and locking it would stop
  // the typing.
  expect(typed.isReadOnly).toBe(false);
  typed.enterText("");
  typed.leave();
  expect(typed.isReadOnly).toBe(false); // nothing is left that could be locked
  typed.enter();
  typed.enterText("Hello");
  typed.leave();
  expect(typed.isReadOnly).toBe(true);

  // Two characters are too few for `minLength`, so neither leaving the field nor creating it with
  // such a value locks it.
  const refused = textField({ lockOnChange: true, minLength: 3 });
  refused.enter();
  refused.enterText("He");
  refused.leave();
  expect([
    refused.isReadOnly,
    textField({ lockOnChange: true, minLength: 3, value: "He" }).isReadOnly,
  ]).toEqual([false, false]);
  refused.setValue("Hello");
  expect(refused.isReadOnly).toBe(true);
  refused.setValue(null); // as a rule may do
  expect(refused.isReadOnly).toBe(false);

  // The lock doesn't depend on the way a value comes: `set` and the settings at creation bring it
  // as `setValue` does.
  const set = textField({ lockOnChange: true });
  set.set({ value: "A" });
  expect([set.isReadOnly, textField({ lockOnChange: true, value: "A" }).isReadOnly]).toEqual([true, true]);
});

test("a lock outlasts a read-only rule that held when it came", () => {
  const rule = { order: 0, config: { readOnly: true } };
  // The rule makes both fields read-only while the value arrives. Once it is taken back, only the
  // lock is left, and null doesn't cause one.
  const fields = ["A", null].map((value) => {
    const field = textField({ lockOnChange: true });
    field.setConditionalProperties(rule, true);
    field.setValue(value);
    field.resetConditionalProperties(rule);
    return field;
  });
  expect(fields.map(({ isReadOnly }) => isReadOnly)).toEqual([true, false]);
});

test("is checked when it is left; an error shown goes once it is mended", () => {
  const field = textField({ allowBlank: false, minLength: 3 });
  const validity: unknown[] = [];
  field.on("validitychange", (_, valid) => validity.push(valid));
  field.enter();
  field.leave();
  expect(field.activeErrors).toEqual(["Required"]);
  // The field isn't left again here: while an error is shown, a new value is checked at once, and
  // the message follows it.
  field.setValue("ab");
  expect(field.activeErrors).toEqual(["At least 3 characters"]);
  field.setValue("abc");
  field.set({ value: "", disabled: true });
  // Blank isn't allowed, yet a disabled field counts as valid. Going from one error to another
  // isn't a change of validity, so just two events are heard.
  expect([field.validate(), field.isValid(), validity]).toEqual([true, true, [false, true]]);
});

test("is no longer marked as wrong once its rules allow what it holds", () => {
  const rule = { order: 0, config: { minLength: null } };
  const field = textField({ value: "ab" });
  const errors = [5, 2, 5, undefined].map((least) => {
    if (least) field.setConditionalProperties(rule, least);
    else field.resetConditionalProperties(rule);
    // Validating only at 5 shows that the error goes by itself when the rule changes: "ab" is long
    // enough for 2, and without the rule there is no least length.
    if (least === 5) field.validate();
    return field.activeErrors.length;
  });
  expect(errors).toEqual([1, 0, 1, 0]);
});

test("goes back to what was loaded", () => {
  const field = textField({ value: "A" });
  field.setValue("B");
  // Committing makes "B" the value to return to, in place of the "A" given at creation.
  field.commit();
  field.setValue("C");
  expect(field.isDirty).toBe(true);
  field.reset();
  expect([field.value, field.isDirty]).toEqual(["B", false]);
});

test("what a pattern refuses is told with the example that the empty field shows, if that is one", () => {
  // "AB-123" matches the pattern itself and so serves as an example; "Order number" doesn't and is
  // left out of the message.
  const told = ["AB-123", "Order number"].map((emptyText) =>
    textField({ regex: "^[A-Z]{2}-\\d+$", emptyText, value: "4711" }).getErrors(),
  );
  expect(told).toEqual([
    ["The text doesn't have the expected form.\nAn example: AB-123"],
    ["The text doesn't have the expected form."],
  ]);
});

// A pattern that can't be compiled refuses nothing, and a single blank counts as empty. A location
// needs exactly two coordinates in the same notation, with parentheses closed and the latitude
// within 90 degrees; a note such as "(12m)" may follow.
test.each([
  [{ regex: "^[0-9A-Z]{5,8}$" }, "AB12", false],
  [{ regex: "^[0-9A-Z]{5,8}$" }, "AB123", true],
  [{ regex: "(" }, "anything", true],
  [{ allowBlank: false }, " ", false],
  [{ vtype: "email" }, "ann@example", true],
  [{ vtype: "email" }, "ann@", false],
  [{ vtype: "location" }, "(47.37, 8.54)", true],
  [{ vtype: "location" }, "47.37 8.54", true],
  [{ vtype: "location" }, "(47.37, 8.54", false],
  [{ vtype: "location" }, "47.37, 8.54, 3", false],
  [{ vtype: "location" }, "91, 8", false],
  [{ vtype: "location" }, `47.37 8°32'24.0"E`, false],
  [{ vtype: "location" }, `47°22'12.0"N 8°32'24.0"E (12m)`, true],
  [{ vtype: "location" }, "47.37, 8.54 (12m)", true],
])("%j with %s", (settings, value, valid) => {
  expect(textField({ ...settings, value }).isValid()).toBe(valid);
});

test("an e-mail address counts without the blanks that were typed or pasted around it", () => {
  const field = textField({ vtype: "email" });
  field.enterText("ann@x.example ");
  // Makes the typed text count without waiting for the pause. Pasting needs no such call, and the
  // non-breaking space is removed too.
  field.flush();
  expect(field.value).toBe("ann@x.example");
  field.paste(" bo@x.example\u00a0");
  expect(field.value).toBe("bo@x.example");
});

// Any edit of the mask drops what is left of it and keeps only what was added, so a deletion
// leaves nothing.
test.each([
  ["a sign is added", "a1b2*****x", "x"],
  ["a sign is inserted", "a1bx2*****", "x"],
  ["a sign is deleted", "a1b2****", ""],
  ["all is replaced", "new", "new"],
])("the mask of a stored password never becomes one: %s", (_, typed, expected) => {
  const field = textField({ holdsMask: true, value: "a1b2*****" });
  field.enterText(typed);
  expect(field.text).toBe(expected);
  // Typing goes on after the mask is gone: "x" becomes "xword", which must be taken as it is.
  field.enterText(`${expected}word`);
  field.flush();
  expect(field.value).toBe(`${expected}word`);
});
