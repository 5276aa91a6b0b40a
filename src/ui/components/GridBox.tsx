/*
 * Lays out a container's visible children as a CSS grid. The layout's settings become options,
 * which give the column tracks, the line heights and the children's spans. Where columns have a
 * least width, the grid is drawn as if there were unlimited room until its element is measured,
 * then with as many columns as fit. Spans and column count go back into the components after
 * drawing, and the children's styles read their span from there.
 */
import { observer } from "mobx-react-lite";
import { type ReactNode, useLayoutEffect, useState } from "react";
import type { Component } from "../Component";
import { pageSize } from "../pageSize";
import { useWidth } from "../useWidth";
import { leastWidth } from "./layout/arrange";
import {
  columnCount,
  columnTracks,
  lineHeights,
  readGridOptions,
  spansInForce,
  wholeNumber,
} from "./layout/gridLayout";
import { inReach, marginsOf, readLayout, readSpacing } from "./layout/readLayout";

interface GridBoxProps {
  container: Component;
  /**
   * `place` counts only the children shown, so it can differ from the index in
   * `container.children`.
   */
  drawChild: (child: Component, place: number) => ReactNode;
}

/** The children of a container in lines of columns. The browser sizes them; only what it can't know is measured. */
export const GridBox = observer(({ container, drawChild }: GridBoxProps) => {
  // State instead of a ref: its arrival causes another draw, in which the width can be measured.
  const [element, setElement] = useState<HTMLElement | null>(null);
  const layout = readLayout(container);
  const isAsWideAsContent = followsContent(container);
  const children = container.children.filter((child) => !child.hidden);
  const colspans = children.map((child) => Math.max(1, wholeNumber(child.get("colspan"))));
  const options = readGridOptions(layout);
  if (pageSize.isSmall) {
    // Fields need room to be typed in: fewer stand side by side, then.
    options.minColWidth ||= Math.max(0, ...children.map((child, at) => leastWidth(child) / colspans[at]));
    // Such a box has no width of its own to go by, so the page's decides: 4 columns of at least
    // 150 without gaps become 2 on 400 pixels.
    if (isAsWideAsContent) options.columns = columnCount(options, [options.columns], pageSize.width);
  }
  const isFlexible = options.minColWidth > 0 && !isAsWideAsContent;
  const measured = useWidth(isFlexible ? element : null);
  const width = (isFlexible && measured) || Number.POSITIVE_INFINITY;

  const spans = spansInForce(options, colspans, width);
  const columnsShown = columnCount(options, colspans, width);
  // Without a list of dependencies this runs after each draw, so the components hold the same
  // spans that the lines were computed with.
  useLayoutEffect(() => {
    children.forEach((child, at) => void child.set({ spanInForce: spans[at] }));
    container.set({ columnsShown });
  });

  const { rowSize } = options;
  // With a row size of 40, two columns and three children of which the first is 100 high, the
  // lines are 100 and 40.
  const lines =
    typeof rowSize === "number" ? lineHeights(rowSize, columnsShown, spans, children.map(givenHeight)) : [];
  const sharesHeight = rowSize === "auto" && options.alignItems === "stretch" && container.height;
  return (
    <div
      ref={setElement}
      className="layout-grid"
      style={{
        display: "grid",
        boxSizing: "border-box",
        height: container.height ? "100%" : undefined,
        gridTemplateColumns: columnTracks(options, colspans, width, isAsWideAsContent),
        gridTemplateRows: lines.map((height) => `${height}px`).join(" "),
        gridAutoRows: sharesHeight ? "1fr" : rowSize,
        gap: `${options.lineGap}px ${options.columnGap}px`,
        alignItems: options.alignItems,
        alignContent: inReach(options.alignContent),
        justifyItems: options.justifyItems,
        justifyContent: inReach(options.justifyContent),
        padding: readSpacing(layout.padding),
      }}
    >
      {children.map(drawChild)}
    </div>
  );
});

/** The height in pixels that a child is set to, with its margins. */
function givenHeight(child: Component): number {
  // A height such as "50 %" isn't a number and counts as 0, so it doesn't raise its line.
  return (Number(child.get("minHeight") ?? child.height) || 0) + marginsOf(child).height;
}

/** Whether the container is only as wide as what it holds. */
function followsContent(container: Component): boolean {
  if (container.width || container.get("flex")) return false;
  const { type, align } = readLayout(container.owner);
  return type === "hbox" || type === "table" || (type === "vbox" && align !== "stretch");
}
