import type { CSSProperties } from "react";
import type { Component, ComponentClass } from "../../Component";
import { pageSize } from "../../pageSize";
import { readGridOptions } from "./gridLayout";
import { inReach, marginsOf, readLayout, readSpacing } from "./readLayout";

/** What a field needs beside its label, in pixels. */
const ROOM_TO_TYPE = 100;

const aligned: Readonly<Record<string, string>> = {
  begin: "flex-start",
  middle: "center",
  end: "flex-end",
  stretch: "stretch",
  stretchmax: "stretch",
};

/** The styles by which a container places its children; a grid of columns has more to it. */
export function arrange(container: Component): CSSProperties {
  const { type, align, pack, padding, columns } = readLayout(container);
  const spacing = readSpacing(padding);
  switch (type) {
    case "vbox":
      // All as wide as the widest: one column that is as wide as its content.
      if (align === "stretchmax")
        return { display: "grid", gridTemplateColumns: "max-content", padding: spacing };
      return { ...flex("column", align, pack), padding: spacing };
    case "hbox":
      return {
        ...flex("row", align, pack),
        flexWrap: wraps(container) ? "wrap" : undefined,
        padding: spacing,
      };
    case "table":
      return {
        display: "grid",
        alignItems: (pack as string | undefined) ?? "center",
        justifyContent: "start",
        gridTemplateColumns: tableColumns(container, columns),
      };
    case "absolute":
      return { position: "relative" };
    default:
      return {};
  }
}

/**
 * Children that share the width go on below when it gets too little for them. Those of a fixed width keep their line,
 * as they may belong to what stands above; on small screens, that is only so without labels of their own.
 */
function wraps({ height, children }: Component): boolean {
  const isMovable = (child: Component) => pageSize.isSmall && Boolean(child.get("fieldLabel"));
  return !height && children.some((child) => Number(child.get("flex")) > 0 || isMovable(child));
}

/** The width of a table's columns where it has as many as fit: that of its first item, if that has one. */
export function fittedColumnWidth({ children: [first] }: Component): number | undefined {
  return typeof first?.width === "number" ? first.width + marginsOf(first).width : undefined;
}

function tableColumns(container: Component, columns: unknown): string {
  if (columns) return `repeat(${columns}, auto)`;
  const width = fittedColumnWidth(container);
  return width ? `repeat(auto-fill, ${width}px)` : `repeat(${container.children.length}, auto)`;
}

/** The styles that place a component within its container. */
export function place(component: Component): CSSProperties {
  if (component.initialSettings.dock) return { flex: "none" };
  const { type } = readLayout(component.owner);
  const share = Number(component.get("flex"));
  switch (type) {
    case "vbox":
    case "hbox":
      if (!(share > 0)) return { flex: "none", maxWidth: widthWithin(component) };
      return { flex: `${share} 1 0px`, minWidth: type === "hbox" ? leastWidth(component) : 0 };
    case "grid":
      return { ...inColumns(component), maxWidth: widthWithin(component), minWidth: 0 };
    case "table":
      return {
        gridColumn: span(component.get("colspan")),
        gridRow: span(component.get("rowspan")),
      };
    case "absolute":
      return {
        position: "absolute",
        left: Number(component.get("x")) || 0,
        top: Number(component.get("y")) || 0,
      };
    default:
      return component.owner ? { maxWidth: widthWithin(component) } : {};
  }
}

/** All the width that a component's margins leave it. */
function widthWithin(component: Component): string {
  const { width } = marginsOf(component);
  return width > 0 ? `calc(100% - ${width}px)` : "100%";
}

/** A field needs room for its label and for what is typed, and on small screens a box needs as much as its widest field. */
export function leastWidth(component: Component): number {
  if (!(component.constructor as ComponentClass).isFormField)
    return pageSize.isSmall ? Math.max(0, ...component.children.map(leastWidth)) : 0;
  const hasLabelBeside = component.get("fieldLabel") && !isLabelAbove(component);
  return ROOM_TO_TYPE + (hasLabelBeside ? Math.abs(Number(component.get("labelWidth"))) : 0);
}

/** On small screens, a label that is wider than half of them leaves too little room beside it. */
export function isLabelAbove(field: Component): boolean {
  const isTooWide = pageSize.isSmall && Number(field.get("labelWidth")) > pageSize.width / 2;
  return field.get("labelAlign") === "top" || isTooWide;
}

/** Without a height of its own a component fills its line, where lines have one. */
function inColumns(component: Component): CSSProperties {
  const { rowSize, alignItems } = readGridOptions(readLayout(component.owner));
  const fillsLine = !component.height && (rowSize !== "auto" || alignItems === "stretch");
  return {
    gridColumn: span(component.get("spanInForce") ?? component.get("colspan")),
    alignSelf: fillsLine ? "stretch" : undefined,
  };
}

function flex(direction: "row" | "column", align: unknown, pack: unknown): CSSProperties {
  return {
    display: "flex",
    flexDirection: direction,
    alignItems: inReach(aligned[String(align)] ?? "flex-start"),
    justifyContent: pack ? inReach(String(pack)) : undefined,
  };
}

function span(count: unknown): string | undefined {
  return Number(count) > 1 ? `span ${count}` : undefined;
}
