/*
 * Pins how a pasted table becomes a tree: cells deeper in a line nest, and empty leading cells
 * continue the group above.
 */
import { expect, test } from "vitest";
import { readPastedRows } from "./itemRows";

test("a group that a pasted table names once holds all lines below it", () => {
  const rows = readPastedRows("Cotton\tPoplin\n\tTwill\t10 oz\n\t\t12 oz\nSilk", ["t"], []);
  expect(rows).toMatchObject([
    { t: "Cotton", items: [{ t: "Poplin" }, { t: "Twill", items: [{ t: "10 oz" }, { t: "12 oz" }] }] },
    { t: "Silk" },
  ]);
});
