import type { Component } from "../../ui/Component";

/** Where an item of the page stands, as measured from the panel's left edge. */
export interface Item {
  left: number;
  width: number;
  maxWidth?: number;
}

/** The least width that the buttons need. */
const LEAST = 400;

/** The room to leave on both sides of the navigation, so that its buttons stand above what the page holds. */
export function navigationRoom(width: number, items: readonly Item[], besideWidth: number) {
  const widths = items.map(({ left, width: own, maxWidth = own }) => left + Math.min(own, maxWidth));
  const left = Math.min(width, ...items.map((item) => item.left));
  const right = Math.max(Math.min(width, ...widths.map((end) => width - end)) - 30, besideWidth);
  if (width - right - left >= LEAST) return { left: Math.max(0, left - 35), right };
  return { left: 0, right: width - besideWidth >= LEAST ? besideWidth : 0 };
}

/** What stands directly on a page; of repeated pages what stands on the first. */
export function measuredItems(page: Component, from: number): Item[] {
  return page.children.flatMap((child) => {
    if (child.type === "dynamicpages") return child.children[0] ? measuredItems(child.children[0], from) : [];
    const box = child.hidden ? undefined : child.element?.getBoundingClientRect();
    const maxWidth = Number(child.get("maxWidth")) || undefined;
    return box?.width ? [{ left: box.left - from, width: box.width, maxWidth }] : [];
  });
}
