/*
 * Puts a single cell of style 1, which has the format 00000, through withLeadingZeros and compares
 * the text of its value.
 */
import { expect, test } from "vitest";
import { withLeadingZeros } from "./leadingZeros.ts";

test.each([
  ["40", "00040"],
  ["40.0", "00040"], // some programs write whole numbers so
  ["40.5", "40.5"],
])("the number %s reads as %s where a sheet shows five digits", (number, text) => {
  const sheet = withLeadingZeros(`<c r="A1" s="1"><v>${number}</v></c>`, new Map([["1", "00000"]]));
  expect(/<v>(.*)<\/v>/.exec(sheet)?.[1]).toBe(text);
});
