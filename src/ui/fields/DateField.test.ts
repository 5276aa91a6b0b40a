/*
 * Drives date and time fields without drawing them, as a user would: enter, type or press keys,
 * leave. The clock stands still at 17:20 on Wednesday, 15 May 2024, so limits counted from today,
 * completed dates and proposed times have fixed results.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { clock, ManualClock, setClock } from "../../base/dates/clock";
import { MOMENT_FORMAT } from "../../base/dates/dates";
import { formatDate } from "../../base/dates/formatDate";
import { create, type Settings } from "../Component";
import "./DateField";
import { monthWeeks } from "./dates/monthWeeks";
import "./TimeField";

beforeEach(() => setClock(new ManualClock(+new Date(2024, 4, 15, 17, 20))));
afterEach(() => setClock());

/**
 * Leaving makes the text count, since no pause ends while the clock stands still.
 */
function typed(text: string, settings: Settings = {}) {
  const field = create("datefield", settings);
  field.enter();
  field.enterText(text);
  field.leave();
  return field;
}

// "07" takes its month and year from the clock, and 03/05 is read with the month first. "5 March"
// isn't taken for a date, so it stays as typed.
test.each([
  ["03/05/2024", "05 Mar 2024"],
  ["2024-03-05", "05 Mar 2024"],
  ["5 mar 2024", "05 Mar 2024"],
  ["5 March", "5 March"],
  ["07", "07 May 2024"],
  ["", ""],
])("%j typed is shown as %j", (text, shown) => {
  expect(typed(text).text).toBe(shown);
});

// What is typed may be completed from the clock, but a stored text must not change its meaning
// with the day on which it is opened.
test.each([
  ["01/21/2022", "21 Jan 2022"],
  ["1/2", "1/2"],
  ["10", "10"],
])("the text %j in a document or template is shown as %j, whatever day it is", (value, shown) => {
  expect(create("datefield", { value }).text).toBe(shown);
});

// -7 makes 8 May the earliest day, and that day itself still counts; 1 makes 16 May the latest.
// "soon" is no date and sets no limit. 19 May is a Sunday, and a pattern has to match the whole
// text, here "20 May 2024".
test.each([
  [{ minValue: 0 }, "2024-05-15", true],
  [{ minValue: "0" }, "2024-05-14", false],
  [{ minValue: -7 }, "2024-05-08", true],
  [{ minValue: "2022-01-21" }, "2022-01-20", false],
  [{ minValue: "soon" }, "1999-01-01", true],
  [{ maxValue: new Date(2024, 4, 15, 0, 0) }, "2024-05-15", true],
  [{ maxValue: 1 }, "2024-05-17", false],
  [{ disabledDays: [0] }, "2024-05-19", false],
  [{ disabledDates: ["\\d\\d May \\d+"] }, "2024-05-20", false],
])("with %j, %s is valid: %s", (settings, text, valid) => {
  expect(typed(text, settings).isValid()).toBe(valid);
});

// A day that came with the field passes limits counted from today, but a limit with a fixed date
// still refuses it.
test.each([
  [{ maxValue: 0 }, "2024-05-16", true],
  [{ minValue: "0" }, "2024-05-14", true],
  [{ minValue: "2024-05-15" }, "2024-05-14", false],
])("with %j, %s that was entered on another day is valid: %s", (settings, value, valid) => {
  const field = create("datefield", { ...settings, value });
  expect(field.isValid()).toBe(valid);
  field.setValue(new Date(2024, 4, 15));
  expect(field.isValid()).toBe(true);
});

test("a limit that comes later counts from today, unless the form opens with it", () => {
  const field = create("datefield", { value: "2024-05-14" });
  const isValidFrom = (minValue: number, isOpening?: boolean) => {
    field.set({ isOpening, minValue });
    return field.isValid();
  };
  // With 0 while opening, 14 May is noted as allowed under that limit. 3 makes 18 May the
  // earliest, and nothing is noted anew. Back at 0, the limits equal the noted ones again.
  expect([isValidFrom(0, true), isValidFrom(3), isValidFrom(0)]).toEqual([true, false, true]);
});

test("the calendar follows the keys, and picks only what is allowed", () => {
  const field = create("datefield", { maxValue: 0 });
  const press = (key: string) => field.keyDown({ key } as KeyboardEvent);
  for (const key of ["ArrowDown", "Enter"]) press(key);
  expect([field.isExpanded, field.value]).toEqual([false, null]); // today was only where it opened
  // 16 May is after today, so pick refuses it and leaves the calendar open.
  for (const key of ["ArrowDown", "ArrowRight", "Enter"]) press(key);
  expect([field.isExpanded, field.value]).toEqual([true, null]);
  // From 16 May, a month back and a week up lead to 9 April.
  for (const key of ["PageUp", "ArrowUp", "Enter"]) press(key);
  expect([field.isExpanded, field.text]).toEqual([false, "09 Apr 2024"]);
});

test("what ends on a day lasts until its end, and a typed time stays", () => {
  const field = create("datefield", { isEnd: true, format: MOMENT_FORMAT });
  const type = (text: string) => {
    field.enter();
    // Three characters already count at the pause. The day must still be compared with the value
    // before typing, or 5/15/2024 would lose its 18:30.
    for (const typedSoFar of [text.slice(0, 3), text]) {
      field.enterText(typedSoFar);
      field.flush(); // after a pause
    }
    field.leave();
    return field.text;
  };
  field.pick(new Date(clock.now()));
  expect([field.text, +(field.date ?? 0) > clock.now()]).toEqual(["15 May 2024, 23:59", true]);
  expect(["15 May 2024, 18:30", "5/15/2024", "16 May 2024", "16 May 2024 0:00"].map(type)).toEqual([
    "15 May 2024, 18:30",
    "15 May 2024, 18:30",
    "16 May 2024, 23:59",
    "16 May 2024, 00:00",
  ]);
});

test("a month's six weeks carry their ISO numbers", () => {
  const weeks = monthWeeks(new Date(2021, 0, 31), 1, new Date());
  // The first row runs from 28 December to 3 January, which is ISO week 53 of 2020.
  expect(weeks.map(({ number }) => number)).toEqual([53, 1, 2, 3, 4, 5]);
  expect(weeks[0].days.map(({ date, month }) => `${formatDate(date, "j")} ${month}`).slice(3, 5)).toEqual([
    "31 previous",
    "1 shown",
  ]);
});

test("an empty time proposes the present one until somebody takes it, a filled one keeps its own", () => {
  const field = create("timefield", { format: "g:i a", proposesNow: true });
  field.enter();
  expect([field.placeholder, field.value]).toEqual(["5:20 pm", null]);
  field.press();
  expect([field.value, field.text]).toEqual(["17:20", "5:20 pm"]);
  field.enterText("9.05");
  field.leave();
  field.enter();
  field.press();
  expect(field.value).toBe("09:05");
  field.enterText(""); // and means it
  field.press();
  field.leave();
  expect(field.value).toBe(null);
});

test.each([
  ["is passed", {}, "Tab", null],
  ["takes Enter", {}, "Enter", "17:20"],
  ["is a cell that Enter passes", { isCustomValue: true }, "Enter", null],
  ["proposes nothing", { proposesNow: false }, "Enter", null],
  ["is locked", { readOnly: true }, "Enter", null],
  ["refuses the present time", { maxValue: "17:19" }, "Enter", null],
  ["holds a text that was refused", { typedText: "9h40" }, "Enter", null],
  ["would be locked by what was chosen", { lockOnChange: true }, "Enter", "17:20"],
])("an empty time that %s", (_, settings, key, value) => {
  const field = create("timefield", { proposesNow: true, ...settings });
  // Read before Enter: the locked field must stay locked, and lockOnChange must not have locked
  // its own by the end.
  const { isReadOnly } = field;
  field.enter();
  field.keyDown({ key } as KeyboardEvent);
  field.leave();
  expect([field.value, field.isReadOnly]).toEqual([value, isReadOnly]);
});

test("the list opens near a time that it doesn't have, and leaves that time as it is", () => {
  const field = create("timefield", { value: "10:07" });
  field.expand();
  // 10:07 lies between entries 40 and 41: down goes to the later, up to the earlier, and a page
  // down ten past the later.
  expect([field.list?.indexInView, field.list?.highlighted]).toEqual([41, undefined]);
  for (const [key, index] of [
    ["ArrowDown", 41],
    ["ArrowUp", 40],
    ["PageDown", 51],
  ] as const) {
    field.collapse();
    field.expand();
    field.keyDown({ key } as KeyboardEvent);
    expect(field.list?.highlightedIndex).toBe(index);
  }
});

test("a time field offers the times between its limits", () => {
  const field = create("timefield", { minValue: "08:00", maxValue: "09:00", increment: 30 });
  expect(field.offeredItems.map((item) => field.itemText(item))).toEqual(["08:00", "08:30", "09:00"]);
});
