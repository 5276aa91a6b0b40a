/*
 * Tries list fields, universal dates and the checks with values from the program and from storage.
 * Small record classes carry the fields: their constructor takes values as the program has them,
 * while loaded reads them as storage gives them. The date cases set the time zone of the whole
 * process, because the local parts of a Date depend on it.
 */
import { afterEach, expect, test } from "vitest";
import { array } from "./array";
import { arraynotempty, email, emails, present, require } from "./checks";
import { text } from "./fields";
import { record } from "./record";
import { loaded } from "./records";
import { universaldate } from "./universaldate";

/**
 * One list has an initial value and the other none, which decides what null from outside becomes.
 */
class Access extends record({ users: array<string>(() => []), items: array<string>() }) {}
class Partner extends record({ billingStart: universaldate() }) {}

const zone = process.env.TZ;
afterEach(() => {
  process.env.TZ = zone;
});

// Order doesn't count, but how often a member occurs does: ["a", "a", "b"] and ["a", "b", "b"]
// have equal lengths and the same distinct members, yet differ. Undefined equals null, but null
// and an empty list differ.
test.each([
  [["a", "b"], ["b", "a"], false],
  [["a", "a", "b"], ["a", "b", "b"], true],
  [["a"], ["a", "a"], true],
  [undefined, null, false],
  [null, [], true],
])("changing the list %j to %j is a change: %s", (before, after, isChange) => {
  const access = new Access({ items: before });
  access.items = after;
  expect(access.isChanged).toBe(isChange);
});

test("a list with an initial value is never null", () => {
  expect(loaded(Access, { users: null }).users).toEqual([]);
});

// Berlin changes its clocks at 01:00 UTC: on 31 March 2024 from 2 to 3, on 27 October from 3 to 2.
test.each([
  ["Europe/Berlin", "2024-03-31T00:30:00Z", "0:30"],
  ["Europe/Berlin", "2024-03-31T03:30:00Z", "3:30"],
  ["Europe/Berlin", "2024-10-27T00:30:00Z", "0:30"],
  ["America/New_York", "2024-03-01T00:00:00Z", "0:00"],
  ["Asia/Kolkata", "0001-01-01T00:00:00Z", "0:00"],
])(
  "in %s the universal date %s shows the same day at %s, and is written as it came",
  (timeZone, text, time) => {
    process.env.TZ = timeZone;
    const { billingStart } = loaded(Partner, { billingStart: text });
    // The day is cut from the text: "2024-03-01T00:00:00Z" gives 1. Read as a plain moment, it
    // would be 29 February, 19:00 in New York.
    expect(billingStart?.getDate()).toBe(Number(text.slice(8, 10)));
    expect(`${billingStart?.getHours()}:${String(billingStart?.getMinutes()).padStart(2, "0")}`).toBe(time);
    // The text has no milliseconds, whereas toISOString would add ".000". Year 1 needs care too,
    // since new Date(1, 0, 1) means 1901.
    expect(new Partner({ billingStart }).toStored()).toEqual({ billingStart: text });
  },
);

test.each([undefined, "", "soon"])("the universal date %j is none", (billingStart) => {
  expect(loaded(Partner, { billingStart }).toStored()).toEqual({ billingStart: null });
});

// Addresses are trimmed after the split at commas, so spaces around them do no harm. A text has a
// length but is no list, so arraynotempty refuses it. Zero counts as present, a lone space does
// not.
test.each([
  [emails, [], undefined],
  [emails, "", undefined],
  [emails, "a@b.example , c@d.example", undefined],
  [emails, ["a@b.example", 7], "Must be valid email(s)"],
  [email, "a b@c", "Is not a valid email address"],
  [arraynotempty, ["a"], undefined],
  [arraynotempty, [], "Must be at least one"],
  [arraynotempty, "text", "Must be at least one"],
  [present("Field value is missing."), [], "Field value is missing."],
  [present(), 0, undefined],
  [present(), " ", "Must be present"],
])("%o of %j says %j", (check, value, error) => {
  expect(check(value, {})).toBe(error);
});

test("a check sees the whole record, and the first error of a field counts", () => {
  class Task extends record({
    exportType: text(),
    mappingId: text(undefined, {
      checks: [require((id, { exportType }) => id || exportType !== "mapping"), present()],
    }),
  }) {}
  // Both checks fail here, as the id is missing and the type is "mapping"; the message of the
  // first in the list stays.
  expect(new Task({ exportType: "mapping" }).errors).toEqual({ mappingId: "Must be complete" });
  expect(new Task({ exportType: "mapping", mappingId: "1" }).isValid).toBe(true);
});
