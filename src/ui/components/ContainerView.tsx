/*
 * Draws containers, and lets other drawings reuse that through `boxOf`. Children go through
 * `drawChild`, inside a GridBox if the layout is a grid; docked parts go through `draw`, whose
 * ComponentView leads on down the tree.
 */
import type { CSSProperties, ReactNode, Ref } from "react";
import type { Component } from "../Component";
import { boxStyle } from "./boxStyle";
import { ComponentView, drawComponents } from "./ComponentView";
import { Container } from "./Container";
import { GridBox } from "./GridBox";
import { arrange } from "./layout/arrange";
import { readLayout } from "./layout/readLayout";

interface BoxOptions {
  ref?: Ref<HTMLDivElement>;
  className?: string;
  style?: CSSProperties;
  /** Draws a child in another way than the usual one. */
  drawChild?: (child: Component, place: number) => ReactNode;
}

drawComponents(Container, (container) =>
  boxOf(container, { ref: container.drawnAs, className: container.cls, style: boxStyle(container) }),
);

/** An element with everything that a container holds, placed by its layout, and what is docked around that. */
export function boxOf(container: Container, options: BoxOptions = {}): ReactNode {
  const { ref, className, style, drawChild = draw } = options;
  const content =
    readLayout(container).type === "grid" ? (
      <GridBox container={container} drawChild={drawChild} />
    ) : (
      container.children.map(drawChild)
    );
  if (container.docked.length === 0) {
    // The given style comes last, so it wins over what the layout sets.
    return (
      <div ref={ref} className={className} style={{ ...arrange(container), ...style }}>
        {content}
      </div>
    );
  }
  // A part without `dock` stands at the top; several at one edge keep their order.
  const at = (edge: string) =>
    container.docked.filter((part) => (part.get("dock") ?? "top") === edge).map(draw);
  // `ref` belongs to the inner element, which has the layout, while class and style go to the
  // outer one. `minWidth: 0` lets the middle shrink below its content's width.
  return (
    <div className={className} style={{ display: "flex", flexDirection: "column", ...style }}>
      {at("top")}
      <div style={{ display: "flex", flex: "1 1 auto" }}>
        {at("left")}
        <div ref={ref} style={{ ...arrange(container), flex: 1, minWidth: 0 }}>
          {content}
        </div>
        {at("right")}
      </div>
      {at("bottom")}
    </div>
  );
}

function draw(child: Component): ReactNode {
  // The id as key keeps a child's state when its place changes.
  return <ComponentView key={child.id} component={child} />;
}
