import { clamp } from "../../../base/numbers/clamp";
import type { Layout } from "./readLayout";

/** The options of a grid of columns, with what is missing or wrong put right. Sizes are in pixels, 0 is none. */
export interface GridOptions {
  columns: number;
  rowSize: number | "max-content" | "auto";
  lineGap: number;
  columnGap: number;
  alignItems: string;
  alignContent: string;
  justifyItems: string;
  justifyContent: string;
  minColWidth: number;
  maxColWidth: number;
}

const places = ["start", "center", "end"];

export function readGridOptions(layout: Layout): GridOptions {
  const [lineGap, columnGap] = readGaps(layout.gap);
  return {
    columns: wholeNumber(layout.columns) || 1,
    rowSize: readRowSize(layout.rowSize),
    lineGap,
    columnGap,
    alignItems: oneOf(layout.alignItems, [...places, "stretch"], "start", "start"),
    alignContent: oneOf(layout.alignContent, [...places, "normal"], "normal", "normal"),
    justifyItems: oneOf(layout.justifyItems, [...places, "stretch"], "stretch", "stretch"),
    justifyContent: oneOf(layout.justifyContent, [...places, "normal"], "center", "normal"),
    minColWidth: wholeNumber(layout.minColWidth),
    maxColWidth: wholeNumber(layout.maxColWidth),
  };
}

/** How many columns the children take at a width. Without a least column width, the width doesn't matter. */
export function columnCount(options: GridOptions, colspans: readonly number[], width: number): number {
  const used = colspans.reduce((sum, colspan) => sum + colspan, 0);
  const wanted = Math.min(used, options.columns);
  return options.minColWidth ? clamp(wanted, 1, fitting(options, width)) : wanted;
}

/** The columns that each child takes at a width: fewer than it wants where there are fewer. */
export function spansInForce(options: GridOptions, colspans: readonly number[], width: number): number[] {
  const { minColWidth, columnGap } = options;
  const count = columnCount(options, colspans, width);
  return colspans.map((colspan) => {
    const needed = colspan * minColWidth + (colspan - 1) * columnGap;
    const isTooWide = minColWidth > 0 && colspan > 1 && width < needed;
    return Math.min(isTooWide ? Math.max(1, fitting(options, width)) : colspan, count);
  });
}

/** The heights of lines that have a fixed one: more where a child is set to be higher. */
export function lineHeights(
  rowSize: number,
  columns: number,
  spans: readonly number[],
  heights: readonly number[],
): number[] {
  const lines: number[] = [];
  let used = columns;
  for (const [at, span] of spans.entries()) {
    const isNewLine = used + span > columns;
    used = isNewLine ? span : used + span;
    lines.push(Math.max((isNewLine ? undefined : lines.pop()) ?? rowSize, heights[at]));
  }
  return lines;
}

/** The columns' definition for the style sheet. */
export function columnTracks(
  options: GridOptions,
  colspans: readonly number[],
  width: number,
  followsContent: boolean,
): string {
  const { columns, columnGap, minColWidth, maxColWidth } = options;
  if (followsContent) {
    const largest = maxColWidth ? `${maxColWidth}px` : "max-content";
    return `repeat(${columns}, minmax(${minColWidth}px, ${largest}))`;
  }
  if (maxColWidth) {
    const widest = Math.max(1, ...spansInForce(options, colspans, width));
    const count = Math.max(1, columnCount(options, colspans, width));
    return `repeat(${count}, minmax(${minColWidth}px, ${maxColWidth / widest}px))`;
  }
  const share = `calc(${100 / columns}% - ${columnGap}px)`;
  return `repeat(auto-fit, minmax(max(${Math.max(1, minColWidth)}px, ${share}), 1fr))`;
}

function fitting({ minColWidth, columnGap }: GridOptions, width: number): number {
  return Math.floor((width + columnGap) / (minColWidth + columnGap));
}

/** One number is the gap between lines only. */
function readGaps(gap: unknown): [lines: number, columns: number] {
  const match = /^\s*(\d+)(?:\s+(\d+))?\s*$/.exec(String(gap ?? ""));
  return match ? [Number(match[1]), Number(match[2] ?? 0)] : [0, 0];
}

function readRowSize(size: unknown): GridOptions["rowSize"] {
  if (size === undefined || size === null) return "max-content";
  if (typeof size === "number") return Math.trunc(size) || "auto";
  return oneOf(size, ["max-content"], "auto", "auto") as GridOptions["rowSize"];
}

function oneOf(value: unknown, allowed: readonly string[], missing: string, wrong: string): string {
  if (value === undefined || value === null) return missing;
  const text = String(value).trim().toLowerCase();
  return allowed.includes(text) ? text : wrong;
}

export function wholeNumber(value: unknown): number {
  return Math.trunc(Number(value)) || 0;
}
