/*
 * Makes a component ready for arranging in the designer. It is marked as designed, the types in
 * `locked` also become read-only, and the types in `boxes` get their styling and learn whether
 * their items can be dragged.
 */
import type { Component } from "../../../ui/Component";
import { classNames } from "../../../ui/classNames";
import { readLayout } from "../../../ui/components/layout/readLayout";

const boxes = new Set([
  "page",
  "container",
  "fieldset",
  "panel",
  "dynamicpanel",
  "documentheader",
  "documentfooter",
]);
const locked = new Set(["photofield", "canvas", "video", "photobutton"]);

/** In the designer components are moved, sized and picked rather than filled in. */
export function prepareDesign(component: Component): void {
  component.set({ isDesigned: true });
  if (locked.has(component.type)) component.lock({ readOnly: true });
  if (!boxes.has(component.type)) return;

  const hasDraggableItems = readLayout(component).type === "absolute";
  component.set({
    cls: classNames("design-box", hasDraggableItems && "design-grid", component.cls),
    hasDraggableItems,
  });
  // A page is kept from being skipped instead of becoming resizable.
  if (component.type === "page") component.lock({ skip: false });
  else component.set({ isResizable: true });
}
