import type { Size } from "../../../base/numbers/scale";
import type { Component, Settings } from "../../Component";

/** How a container places what it holds, as templates and screens say it. */
export interface Layout extends Settings {
  type: "vbox" | "hbox" | "table" | "absolute" | "grid" | "auto";
}

/** The layout of a container; one without a type lets its children follow each other like text. */
export function readLayout(container: Component | undefined): Layout {
  const layout = container?.handDown("layout");
  if (typeof layout === "string") return { type: layout as Layout["type"] };
  return { type: "auto", ...(layout as Settings | undefined) };
}

/** A place for a style sheet. What is too large for its box begins where the box does, else nobody could scroll to it. */
export function inReach(place: string): string {
  return /center|end/.test(place) ? `safe ${place}` : place;
}

/** What a component's margins add to its width and its height, in pixels. */
export function marginsOf(component: Component): Size {
  const sides = String(component.get("margin") ?? "")
    .trim()
    .split(/\s+/);
  const [top, right = top, bottom = top, left = right] = sides.map((side) => Number.parseFloat(side) || 0);
  return { width: left + right, height: top + bottom };
}

/** Pixel values of a margin or padding, "20 10", for a style sheet. */
export function readSpacing(spacing: unknown): string | number | undefined {
  if (typeof spacing === "number") return spacing;
  if (typeof spacing !== "string" || !spacing.trim()) return undefined;
  return spacing
    .trim()
    .replace(/\s+%/g, "%")
    .replace(/(^|\s)(-?\d+(?:\.\d+)?)(?=\s|$)/g, "$1$2px");
}
