/*
 * Checks how blocks are spread over grids, without any table: sizes and room go in as plain
 * numbers, and each grid comes back as a short text.
 */
import { expect, test } from "vitest";
import { layOutBlocks } from "./layOutBlocks";

/** The grids for blocks of these sizes, each 100 wide and 10 for each value; "A0-9" are A's values 0 to 8. */
function grids(sizes: readonly number[], room: number, isCommon = false): string[] {
  const blocks = sizes.map((_, at) => String.fromCharCode(65 + at));
  const layout = layOutBlocks({
    blocks,
    sizeOf: (block) => sizes[blocks.indexOf(block)],
    commonSize: isCommon ? sizes[0] : undefined,
    limit: 10,
    room,
    widthOf: (size) => 100 + 10 * size,
  });
  return layout.map((parts) => parts.map(({ block, start, end }) => `${block}${start}-${end}`).join(" "));
}

// In the first case a block is 110 wide, so three would fit into 340. Four blocks need two grids
// all the same, and two in each look better than three and one.
test.each([
  ["spread evenly", [1, 1, 1, 1], 340, true, ["A0-1 B0-1", "C0-1 D0-1"]],
  ["two of five fit", [1, 1, 1, 1, 1], 220, true, ["A0-1 B0-1", "C0-1 D0-1", "E0-1"]],
  ["none fits", [1, 1], 50, true, ["A0-1", "B0-1"]],
  ["too many values for one grid", [25, 2], 900, false, ["A0-9", "A9-18", "A18-25", "B0-2"]],
  ["as much as there is room for", [5, 2, 9], 300, false, ["A0-5 B0-2", "C0-9"]],
  ["a block without values", [0], 300, true, ["A0-0"]],
  ["no blocks", [], 300, true, [""]],
])("%s", (_title, sizes, room, isCommon, expected) => {
  expect(grids(sizes, room, isCommon)).toEqual(expected);
});
