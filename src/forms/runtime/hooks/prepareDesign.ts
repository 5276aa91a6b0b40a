import type { Component } from "../../../ui/Component";

const BOXES = new Set([
  "page",
  "container",
  "fieldset",
  "panel",
  "dynamicpanel",
  "documentheader",
  "documentfooter",
]);
const LOCKED = new Set(["photofield", "canvas", "video"]);

/** In the designer components are moved, sized and picked rather than filled in. */
export function prepareDesign(component: Component): void {
  component.set({ isDesigned: true });
  if (LOCKED.has(component.type)) component.lock({ readOnly: true });
  if (!BOXES.has(component.type) || layoutOf(component) !== "absolute") return;

  component.set({
    cls: ["design-grid", component.cls].filter(Boolean).join(" "),
    hasDraggableItems: true,
  });
  if (component.type === "page") component.set({ skip: false });
  else component.set({ isResizable: true });
}

function layoutOf(component: Component): unknown {
  const layout = component.get("layout");
  return typeof layout === "object" && layout !== null && "type" in layout ? layout.type : layout;
}
