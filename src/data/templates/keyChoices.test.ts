/*
 * Checks the order and the descriptions of the choices, for fields whose name is text, empty or
 * null.
 */
import { expect, test } from "vitest";
import { keyChoices } from "./keyChoices";

test("fields are listed by name, those without one last", () => {
  const row = { type: "string", indexed: false, isProtectedData: false, export: false, properties: {} };
  // Null and empty names both count as missing, so their keys decide: a before b.
  const keyMap = [
    { ...row, key: "b", name: null },
    { ...row, key: "a1", name: "Weight" },
    { ...row, key: "a", name: "" },
    { ...row, key: "c", name: "Height" },
  ];
  expect(keyChoices(keyMap).map(({ description }) => description)).toEqual([
    "Height (c)",
    "Weight (a1)",
    "a",
    "b",
  ]);
});
