/*
 * Runs `describeChange` on a table of actions, each with the item before and after it.
 */
import { expect, test } from "vitest";
import { describeChange } from "./describeChange";

const red = { id: "1", t: "Red" };

// "Added" outranks "Moved" when both are named. An emptied `f` yields no part, whereas a code of 0
// is a value and shows as "0".
test.each([
  ["Added, Moved", undefined, { ...red, v: "R", f: "warm" }, "Added", [{ added: "Red, R, warm" }]],
  ["Removed", red, undefined, "Removed", [{ removed: "Red" }]],
  ["Moved", red, red, "Moved", [{ moved: "Red" }]],
  ["Updated", red, { ...red, v: "R", f: "" }, "Updated", [{ moved: "Red" }, { added: "R" }]],
  [
    "Updated, Moved",
    { ...red, f: "warm", tr: { de: "Rod" }, cf: { code: 0 } },
    { ...red, tr: { de: "Rot" }, cf: { code: 1 } },
    "Updated & Moved",
    [{ moved: "Red" }, { removed: "warm" }, { removed: "0", added: "1" }, { removed: "Rod", added: "Rot" }],
  ],
  ["Painted", red, red, "", []],
])("%s: %j to %j", (action, oldItem, newItem, label, parts) => {
  expect(describeChange({ action, oldItem, newItem })).toEqual({ label, parts });
});
