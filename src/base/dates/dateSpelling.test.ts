/*
 * Checks when the dates of a pasted table settle the order of day and month against the reader's
 * own order.
 */
import { afterEach, expect, test } from "vitest";
import { dateSpelling } from "./dateSpelling";
import { dateOrder } from "./dates";

afterEach(() => {
  dateOrder.isDayFirst = false;
});

// Without a second value the table itself is expected back: 04/13/2026 only confirms the
// month-first default, and 13/04/2026 beside it contradicts it.
test.each([
  [
    ["03/04/2026", "13/04/2026", "5-6-2026", "soon"],
    ["2026-04-03", "2026-04-13", "2026-06-05", "soon"],
  ],
  [["03/04/2026", "04/13/2026"], undefined],
  [["03/04/2026", "05 Jun 2026"], undefined],
  [["03/04/2026", "13/04/2026", "04/13/2026"], undefined],
])("the dates %j are spelled %j", (table, spelled = table) => {
  expect(table.map(dateSpelling(table))).toEqual(spelled);
});

test("who writes the day first pastes dates from America, too", () => {
  dateOrder.isDayFirst = true;
  const spell = dateSpelling(["04/03/2026", "04/13/2026"]);
  expect(spell("04/03/2026")).toBe("2026-04-03");
});
