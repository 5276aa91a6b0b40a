/*
 * Draws a container with its children in a page and compares where the children end up with the
 * expected places. Each case gives settings for the container and for its children; `create`
 * builds the components, `ComponentView` draws them, and the rectangles are read from their
 * elements. Places count from the container's own top left corner, so its position on the page
 * doesn't matter.
 */
import { expect, test, vi } from "vitest";
import { create, type Settings } from "../Component";
import { draw } from "../testing/draw";
import "./Container";
import { ComponentView } from "./ComponentView";
import "./ContainerView";

/** A child's place and size: left, top, width, height. */
type Place = [number, number, number, number];

// With three columns and gaps of 10, one column is (620 - 20) / 3 = 200 wide, so a child over two
// takes 410 and the next begins at 420.
test.each<[string, Settings, Settings[], Place[]]>([
  [
    "lines share a given height",
    { height: 430, layout: { columns: 1, rowSize: "auto", alignItems: "stretch", gap: "10 0" } },
    [{}, {}],
    [
      [0, 0, 620, 210],
      [0, 220, 620, 210],
    ],
  ],
  [
    "columns share the width",
    { layout: { columns: 3, gap: "0 10", rowSize: 40 } },
    [{ colspan: 2 }, {}],
    [
      [0, 0, 410, 40],
      [420, 0, 200, 40],
    ],
  ],
  [
    "a share of a line is one with its margins",
    { layout: { columns: 1, rowSize: 200 } },
    [{ height: "50 %", margin: "5 0" }],
    [[0, 5, 620, 90]],
  ],
  [
    "a line of a fixed height makes room for a higher child",
    { layout: { columns: 2, rowSize: 40 } },
    [{ height: 100 }, {}, {}],
    [
      [0, 0, 310, 100],
      [310, 0, 310, 100],
      [0, 100, 310, 40],
    ],
  ],
  [
    "a table has as many columns as fit with their margins",
    { layout: { type: "table" }, defaults: { width: 200, height: 50, margin: 10 } },
    [{}, {}, {}],
    [
      [10, 10, 200, 50],
      [230, 10, 200, 50],
      [10, 80, 200, 50],
    ],
  ],
  [
    "without a layout, nothing is wider than its box",
    { layout: { type: "auto" } },
    [{ width: 900, height: 50, margin: "0 10" }],
    [[10, 0, 600, 50]],
  ],
  [
    "columns that are too wide begin where their box does",
    { layout: { columns: 3, minColWidth: 300, maxColWidth: 300 }, width: 200 },
    [{ height: 40 }],
    [[0, 0, 300, 40]],
  ],
  [
    "what is packed at the end begins where its box does when it is too wide",
    { layout: { type: "hbox", pack: "end" } },
    [
      { width: 400, height: 40 },
      { width: 400, height: 40 },
    ],
    [
      [0, 0, 400, 40],
      [400, 0, 400, 40],
    ],
  ],
  [
    "lines can stand at the end",
    { height: 300, layout: { columns: 1, alignContent: "end" } },
    [{ height: 50 }],
    [[0, 250, 620, 50]],
  ],
])("%s", async (_, { layout, ...settings }, items, places) => {
  // The order of the spreads matters: a case can replace the width of 620 and the type "grid" with
  // its own.
  const box = create("container", {
    width: 620,
    ...settings,
    layout: { type: "grid", ...(layout as object) },
    items: items.map((item) => ({ xtype: "container", ...item })),
  });
  draw(<ComponentView component={box} />);
  // The element is there only once the component is drawn, and the measuring below relies on it.
  await vi.waitUntil(() => box.element);
  const from = box.element!.getBoundingClientRect();
  const placesNow = () =>
    box.children.map((child) => {
      const { left, top, width, height } = child.element!.getBoundingClientRect();
      return [left - from.left, top - from.top, width, height].map(Math.round);
    });
  // Polled with new measurements, as a grid with a least column width can be drawn again once its
  // width is known.
  await expect.poll(placesNow).toEqual(places);
});
