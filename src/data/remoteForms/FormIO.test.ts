/*
 * Checks how leaf is worked out: known children decide, and hasTree only without them.
 */
import { expect, test } from "vitest";
import { FormIO } from "./FormIO";

test.each([
  [{ leaf: false, children: [] }, false],
  [{ children: [] }, true],
  [{ hasTree: true }, false],
  [{}, true],
])("of %j it is said that nothing lies below: %s", (data, leaf) => {
  expect(new FormIO(data).leaf).toBe(leaf);
});
