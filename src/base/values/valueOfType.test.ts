import { expect, test } from "vitest";
import { valueOfType } from "./valueOfType";

const comma = { decimal: ",", thousands: "." };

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
  ["12.50", "string", "12.50"],
])("the text %j of a former field is read as a %s: %j", (text, type, value, marks?: typeof comma) => {
  expect(valueOfType(text, type, marks)).toBe(value);
});
