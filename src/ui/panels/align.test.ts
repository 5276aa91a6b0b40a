/*
 * Checks align with plain numbers, without a page: a menu of 100 by 200 on a page of 400 by 600,
 * at a button of 50 by 20 whose place varies, and then menus too high for either side.
 */
import { expect, test } from "vitest";
import { align } from "./align";

const page = { width: 400, height: 600 };
const menu = { width: 100, height: 200 };
const button = (left: number, top: number) => ({ left, top, width: 50, height: 20 });

// Sliding keeps 4 pixels free at the edge: the lowest top is 600 - 4 - 200 = 396, the rightmost
// left 400 - 4 - 100 = 296.
test.each([
  ["below, left edges in line", "tl-bl?", button(10, 10), { left: 10, top: 30 }],
  ["below, right edges in line", "tr-br?", button(200, 10), { left: 150, top: 30 }],
  ["below, centred", "t-b?", button(100, 10), { left: 75, top: 30 }],
  ["over the target", "c-c?", button(100, 300), { left: 75, top: 210 }],
  ["above, when there is no room below", "tl-bl?", button(10, 500), { left: 10, top: 300 }],
  ["beside the target", "tl-tr?", button(10, 10), { left: 60, top: 10 }],
  ["on the other side, when there is no room", "tl-tr?", button(340, 10), { left: 240, top: 10 }],
  ["slid up along the target", "tl-tr?", button(10, 500), { left: 60, top: 396 }],
  ["slid back onto the page", "tl-bl?", button(380, 10), { left: 296, top: 30 }],
  ["exactly there, without a question mark", "tl-bl", button(380, 590), { left: 380, top: 610 }],
])("stands %s", (_, code, target, place) => {
  expect(align(menu, target, page, code)).toMatchObject(place);
});

test("stands beside or over the target when there is too little room above and below", () => {
  const high = { width: 100, height: 500 };
  expect(align(high, button(10, 400), page)).toEqual({ left: 60, top: 4, maxHeight: 592 });
  expect(align(high, button(300, 200), page)).toEqual({ left: 200, top: 96, maxHeight: 592 });
  // The field leaves no 100 pixels free on its left or right, so the menu lies over it.
  const field = { left: 10, top: 200, width: 380, height: 20 };
  expect(align({ width: 100, height: 900 }, field, page)).toEqual({ left: 10, top: 4, maxHeight: 592 });
});

test("is cut on the side that has more room where the target must stay in sight", () => {
  // Above the first button 400 - 4 = 396 pixels are free, below the second 600 - 120 - 4 = 476.
  const long = { width: 100, height: 900 };
  expect(align(long, button(10, 400), page, "tl-bl?", true)).toEqual({ left: 10, top: 4, maxHeight: 396 });
  expect(align(long, button(10, 100), page, "tl-bl?", true)).toEqual({ left: 10, top: 120, maxHeight: 476 });
});
