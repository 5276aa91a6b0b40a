import type { Component } from "../../ui/Component";
import { componentAt } from "../../ui/components/componentAt";
import { adjustable } from "../../ui/gestures/adjustable";
import { designedAt } from "./designedComponents";
import { DESIGN_STEP, moveStep } from "./designStep";
import type { PanelController } from "./PanelController";

/** A pointer that has gone farther has dragged something, in pixels. */
const CLICK_DISTANCE = 8;

/**
 * In the designer, components are picked by a click; those that stand anywhere in their box are moved, and boxes are
 * dragged to another size. For the `ref` of what holds the pages.
 */
export function designGestures(body: HTMLElement, panel: PanelController): () => void {
  const prepared = new WeakSet<HTMLElement>();
  const listening = new AbortController();
  const options = { signal: listening.signal, capture: true };
  let pressed: PointerEvent | undefined;

  // A pointer is always over an element before it presses it.
  const prepare = ({ target }: PointerEvent) => {
    for (
      let component = componentAt(panel.pages, target as Element);
      component;
      component = component.owner
    ) {
      const { element } = component;
      if (!element || prepared.has(element)) continue;
      prepared.add(element);
      letAdjust(component, element, panel);
    }
  };
  const press = (event: PointerEvent) => {
    pressed = event.button === 0 ? event : undefined;
  };
  // Not "click": a disabled input has none, nor has a page that was drawn anew because the press ended an edit.
  const release = (event: PointerEvent) => {
    const distance = pressed && Math.hypot(event.clientX - pressed.clientX, event.clientY - pressed.clientY);
    const component = distance !== undefined && distance <= CLICK_DISTANCE && designedAt(panel.pages, event);
    pressed = undefined;
    if (component) panel.inputs.onPick?.(component);
  };
  body.addEventListener("pointerover", prepare, options);
  body.addEventListener("pointerdown", press, options);
  body.addEventListener("pointerup", release, options);
  return () => listening.abort();
}

function letAdjust(component: Component, element: HTMLElement, { inputs }: PanelController): void {
  const movable = component.owner?.get("hasDraggableItems") === true;
  const isResizable = component.get("isResizable") === true;
  if (!movable && !isResizable) return;

  if (movable) element.style.touchAction = "none"; // a finger moves it, not the page
  let start = stateOf(component, element);
  element.addEventListener("pointerdown", () => {
    start = stateOf(component, element);
  });
  const placeOf = ({ left, top }: { left: number; top: number }) => ({
    x: start.x + left - start.left,
    y: start.y + top - start.top,
  });
  adjustable(element, {
    step: DESIGN_STEP,
    moveStep,
    edges: isResizable ? ["right", "bottom"] : [],
    movable,
    adjust(box) {
      const { width, height } = box;
      const isResized = width !== start.width || height !== start.height;
      component.set(isResized ? { width, height } : { ...start.size, ...(movable && placeOf(box)) });
    },
    end(box, before, event) {
      const { width, height } = box;
      if (width !== before.width || height !== before.height) component.fire("resized", width, height);
      else if (movable) inputs.onDragged?.(component, placeOf(box), { x: start.x, y: start.y }, event);
    },
  });
}

/** Where a component stands by its settings and on the screen: margins lie between the two. */
function stateOf(component: Component, element: HTMLElement) {
  return {
    x: Number(component.get("x")) || 0,
    y: Number(component.get("y")) || 0,
    size: { width: component.width, height: component.height },
    left: element.offsetLeft,
    top: element.offsetTop,
    width: element.offsetWidth,
    height: element.offsetHeight,
  };
}
