/*
 * Runs stored texts through valueOfType, one row for each text, type and expected result, some
 * with a spelling that settles an ambiguous text.
 */
import { expect, test } from "vitest";
import { valueOfType } from "./valueOfType";

const comma = { marks: { decimal: ",", thousands: "." } };

test.each([
  ["No", "boolean", null],
  ["True", "boolean", true],
  ["12.50", "number", 12.5],
  ["1,5", "number", 1.5],
  ["1.234,5", "number", 1234.5],
  ["1,234", "number", "1,234"], // could be either
  ["1,234", "number", 1.234, comma],
  ["<0.5", "number", "<0.5"],
  [" ", "number", " "],
  ["9:30", "time", "09:30"],
  ["2026-03-01T23:30", "time", "23:30"],
  ["noon", "time", "noon"],
  ["12.50", "string", "12.50"],
  ["03/04/2026", "date", "2026-03-04"],
  ["03/04/2026", "date", "2026-04-03", { format: "d/m/Y" }],
  ["04 Mar 2026", "date", "04 Mar 2026"],
  ["24.12.2026", "date", "24.12.2026"],
  ["1/2", "date", "1/2"], // another day next year
])("the text %j of a former field is read as a %s: %j", (text, type, value, spelling?: object) => {
  // Whatever can't be read with certainty has to come back as the very text that went in, even a
  // single blank; only a box turns it into null.
  expect(valueOfType(text, type, spelling)).toBe(value);
});
