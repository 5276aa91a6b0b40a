import type { Component } from "../../ui/Component";
import { componentAt } from "../../ui/components/componentAt";
import { adjustable } from "../../ui/gestures/adjustable";
import { designStep } from "./designStep";
import type { PanelController } from "./PanelController";

/**
 * In the designer, components are picked by a click; those that stand anywhere in their box are moved, and boxes are
 * dragged to another size. For the `ref` of what holds the pages.
 */
export function designGestures(body: HTMLElement, panel: PanelController): () => void {
  const prepared = new WeakSet<HTMLElement>();
  const listening = new AbortController();
  const { signal } = listening;
  const componentOf = ({ target }: Event) => componentAt(panel.pages, target as Element);

  // A pointer is always over an element before it presses it.
  const prepare = (event: PointerEvent) => {
    for (let component = componentOf(event); component; component = component.owner) {
      const { element } = component;
      if (!element || prepared.has(element)) continue;
      prepared.add(element);
      letAdjust(component, element, panel);
    }
  };
  const pick = (event: MouseEvent) => {
    const component = componentOf(event);
    if (component) panel.inputs.onPick?.(component);
  };
  body.addEventListener("pointerover", prepare, { signal });
  body.addEventListener("click", pick, { signal });
  return () => listening.abort();
}

function letAdjust(component: Component, element: HTMLElement, { inputs }: PanelController): void {
  const movable = component.owner?.get("hasDraggableItems") === true;
  const isResizable = component.get("isResizable") === true;
  if (!movable && !isResizable) return;

  element.style.touchAction = "none"; // a finger moves it, not the page
  let start = stateOf(component, element);
  element.addEventListener("pointerdown", () => {
    start = stateOf(component, element);
  });
  adjustable(element, {
    step: designStep,
    edges: isResizable ? ["right", "bottom"] : [],
    movable,
    adjust({ left, top, width, height }) {
      if (width !== start.width || height !== start.height) component.set({ width, height });
      else component.set({ x: start.x + left - start.left, y: start.y + top - start.top });
    },
    end({ width, height }, before) {
      if (width !== before.width || height !== before.height)
        component.fire("resized", component, width, height);
      else inputs.onDragged?.(component, Number(component.get("x")), Number(component.get("y")));
    },
  });
}

/** Where it stands by its settings and on the screen: margins lie between the two. */
function stateOf(component: Component, element: HTMLElement) {
  return {
    x: Number(component.get("x")) || 0,
    y: Number(component.get("y")) || 0,
    left: element.offsetLeft,
    top: element.offsetTop,
    width: element.offsetWidth,
    height: element.offsetHeight,
  };
}
