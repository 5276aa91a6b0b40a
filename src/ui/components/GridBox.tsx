import { observer } from "mobx-react-lite";
import { type ReactNode, useLayoutEffect, useState } from "react";
import type { Component } from "../Component";
import { useWidth } from "../useWidth";
import { columnCount, columnTracks, readGridOptions, spansInForce, wholeNumber } from "./layout/gridLayout";
import { readLayout, readSpacing } from "./layout/readLayout";

interface GridBoxProps {
  container: Component;
  drawChild: (child: Component, place: number) => ReactNode;
}

/** The children of a container in lines of columns. The browser sizes them; only what it can't know is measured. */
export const GridBox = observer(({ container, drawChild }: GridBoxProps) => {
  const [element, setElement] = useState<HTMLElement | null>(null);
  const layout = readLayout(container);
  const options = readGridOptions(layout);
  const isFlexible = options.minColWidth > 0;
  const width = useWidth(isFlexible ? element : null);

  const children = container.children.filter((child) => !child.hidden);
  const colspans = children.map((child) => Math.max(1, wholeNumber(child.get("colspan"))));
  const spans = isFlexible && !width ? colspans : spansInForce(options, colspans, width);
  useLayoutEffect(() => {
    children.forEach((child, at) => void child.set({ spanInForce: spans[at] }));
    container.set({ columnsShown: columnCount(options, colspans, width) });
  });

  const sharesHeight = options.rowSize === "auto" && options.alignItems === "stretch" && container.height;
  return (
    <div
      ref={setElement}
      className="layout-grid"
      style={{
        display: "grid",
        boxSizing: "border-box",
        height: container.height ? "100%" : undefined,
        gridTemplateColumns: columnTracks(options, colspans, width, followsContent(container)),
        gridAutoRows: sharesHeight ? "1fr" : options.rowSize,
        gap: `${options.lineGap}px ${options.columnGap}px`,
        alignItems: options.alignItems,
        alignContent: options.alignContent,
        justifyItems: options.justifyItems,
        justifyContent: options.justifyContent,
        padding: readSpacing(layout.padding),
      }}
    >
      {children.map(drawChild)}
    </div>
  );
});

/** Whether the container is only as wide as what it holds. */
function followsContent(container: Component): boolean {
  if (container.width || container.get("flex")) return false;
  const { type, align } = readLayout(container.owner);
  return type === "hbox" || type === "table" || (type === "vbox" && align !== "stretch");
}
