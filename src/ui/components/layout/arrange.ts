import type { CSSProperties } from "react";
import type { Component } from "../../Component";
import { readGridOptions } from "./gridLayout";
import { marginsOf, readLayout, readSpacing } from "./readLayout";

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
      return { ...flex("row", align, pack), padding: spacing };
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
      return share > 0 ? { flex: `${share} 1 0px`, minWidth: 0 } : { flex: "none", maxWidth: "100%" };
    case "grid":
      return { ...inColumns(component), maxWidth: "100%", minWidth: 0 };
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
      return {};
  }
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
    alignItems: aligned[String(align)] ?? "flex-start",
    justifyContent: pack as string | undefined,
  };
}

function span(count: unknown): string | undefined {
  return Number(count) > 1 ? `span ${count}` : undefined;
}
