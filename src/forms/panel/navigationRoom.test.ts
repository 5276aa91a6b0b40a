/*
 * Checks the margins for a panel's width, its items and the width beside them.
 */
import { expect, test } from "vitest";
import { navigationRoom } from "./navigationRoom";

// In the first case the item ends at 900: 300 - 35 = 265 on the left, 1200 - 900 - 30 = 270 on the
// right.
test.each([
  ["above what stands in the middle", 1200, [{ left: 300, width: 600 }], 0, { left: 265, right: 270 }],
  [
    "as wide as an item is at most",
    1200,
    [{ left: 300, width: 800, maxWidth: 600 }],
    0,
    { left: 265, right: 270 },
  ],
  ["beside the properties", 1200, [{ left: 0, width: 900 }], 300, { left: 0, right: 300 }],
  ["over everything, when it is too narrow", 600, [{ left: 200, width: 100 }], 300, { left: 0, right: 0 }],
  ["over everything, on an empty page", 800, [], 0, { left: 0, right: 0 }],
])("the buttons stand %s", (_, width, items, beside, room) => {
  expect(navigationRoom(width, items, beside)).toEqual(room);
});
