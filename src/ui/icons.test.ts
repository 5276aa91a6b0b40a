/*
 * Checks the icon table against the metadata of the installed Font Awesome package, and the way
 * from a stored code to a drawn glyph.
 */
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { glyphOf, icons, nearIcons, storedIcon } from "./icons";

type Family = { unicode: string; aliases?: { unicodes?: { primary?: string[]; composite?: string[] } } };

/**
 * Relative to the working directory, so the tests have to run from the folder that holds
 * node_modules.
 */
const METADATA = "node_modules/@fortawesome/fontawesome-free/metadata/icon-families.json";
const families: Record<string, Family> = JSON.parse(readFileSync(METADATA, "utf8"));
const inFont = new Set(
  Object.values(families)
    .flatMap(({ unicode, aliases }) => [unicode, aliases?.unicodes?.primary, aliases?.unicodes?.composite])
    .flat()
    .map((code) => storedIcon(code)),
);

test("the font has every named icon, and none of those that are replaced", () => {
  expect(Object.entries(icons).filter(([, code]) => !inFont.has(code))).toEqual([]);
  // Object keys are strings, and the set is searched by number.
  expect(Object.keys(nearIcons).filter((code) => inFont.has(Number(code)))).toEqual([]);
});

test("a stored code point is drawn as it is, as a near icon, or not at all", () => {
  expect(glyphOf(storedIcon("F005")!)).toBe(glyphOf("star"));
  expect(glyphOf(storedIcon("e404")!)).toBe(glyphOf("folder"));
  // Empty, malformed, too large and missing codes all give undefined.
  expect(["", "face it", "ffffffff", undefined].map(storedIcon)).toEqual(Array(4).fill(undefined));
});
