/*
 * Checks that a title becomes a name without refused signs, and that a long one is shortened
 * within 255 bytes.
 */
import { expect, test } from "vitest";
import { fileNameOf } from "./PlannedFile.ts";

test.each([
  ["Final Inspection_FO-20017 – Mekong Zip & Trim, second delivery – 2026-12-28", undefined],
  [" ../a:b\n", "a b"],
  ["", "Document"],
])("the title %j names a file", (title, name = title) => {
  expect(fileNameOf(title, "pdf")).toBe(`${name}.pdf`);
});

test.each(["x", "é", "ตรวจ", "🧵"])("a title that is too long, of %s, loses its middle", (letters) => {
  // The titles differ only in their last number, so equal names would mean that their ends were
  // lost.
  const [name, other] = [28, 29].map((day) => fileNameOf(`FO-1 ${letters.repeat(300)} ${day}`, "pdf"));
  expect(Buffer.byteLength(name)).toBeGreaterThan(245);
  expect(Buffer.byteLength(name)).toBeLessThanOrEqual(255);
  expect(name).toMatch(new RegExp(`^FO-1 [${letters}]+…[${letters}]+ 28\\.pdf$`, "u"));
  expect(other).not.toBe(name);
});
