import type { CSSProperties } from "react";
import type { Component, Settings } from "../Component";
import { place } from "./layout/arrange";
import { marginsOf, readLayout, readSpacing } from "./layout/readLayout";

const sizes = ["width", "height", "minWidth", "maxWidth", "minHeight", "maxHeight", "margin", "padding"];
const COLOR = /^(?!none$)(?:#?\w+|(?:rgb|hsl)a?\([^()]*\))$/i;

/**
 * The styles of a component's outermost element: its place, its sizes, and the styles that its template and its rules
 * give. A component that shows those of its rules further inside passes none.
 */
export function boxStyle(component: Component, ofRules = component.conditionalStyle): CSSProperties {
  const style: Settings = {
    ...place(component),
    ...readStyle(component.get("style")),
    ...readStyle(ofRules),
  };
  for (const name of sizes) {
    const size = component.get(name);
    if (size !== undefined && size !== null) style[name] = readSpacing(size);
  }
  return { ...style, ...sharesOfCell(component) };
}

/** In columns and side by side, a share of the width or height is one with the margins. */
function sharesOfCell(component: Component): CSSProperties {
  const { width, height } = component;
  if (!(isShare(width) || isShare(height))) return {};
  if (!["grid", "hbox"].includes(readLayout(component.owner).type)) return {};
  const margins = marginsOf(component);
  return {
    ...(isShare(width) && { width: `calc(${readSpacing(width)} - ${margins.width}px)` }),
    ...(isShare(height) && { height: `calc(${readSpacing(height)} - ${margins.height}px)` }),
  };
}

function isShare(size: unknown): size is string {
  return typeof size === "string" && size.trim().endsWith("%");
}

/** Styles as a template stores them: an object or a text, with names as in a style sheet or as in a script. */
export function readStyle(style: unknown): Settings {
  if (typeof style === "string") return readStyle(Object.fromEntries(style.split(";").map(splitDeclaration)));
  if (typeof style !== "object" || style === null) return {};
  const given = Object.entries(style).filter(([name, value]) => name && value !== null && value !== "");
  return Object.fromEntries(given.map(([name, value]) => [scriptName(longhand(name, value)), value]));
}

/** Rules give their color as `background`. Taking that shorthand back would clear the component's own color too. */
function longhand(name: string, value: unknown): string {
  return name === "background" && COLOR.test(String(value)) ? "background-color" : name;
}

function splitDeclaration(declaration: string): [string, string] {
  const colon = declaration.indexOf(":");
  return colon < 0 ? ["", ""] : [declaration.slice(0, colon).trim(), declaration.slice(colon + 1).trim()];
}

function scriptName(name: string): string {
  if (name.startsWith("--")) return name;
  return name.replace(/-([a-z])/g, (_, letter: string) => letter.toUpperCase());
}
