import type { Component } from "../Component";

/** The innermost component below one that an element of the page belongs to. */
export function componentAt(around: Component, element: Element | null): Component | undefined {
  const child = around.children.find((each) => each.element?.contains(element));
  return child && (componentAt(child, element) ?? child);
}
