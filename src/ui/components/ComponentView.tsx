import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";
import type { Component } from "../Component";

type Drawing = (props: { component: Component }) => ReactNode;
type AnyClass = abstract new (...args: never[]) => Component;

const drawings = new Map<AnyClass, Drawing>();

/** Draws any component, each as its class, or the nearest one above it, is drawn. */
export function ComponentView({ component }: { component: Component }): ReactNode {
  const Draw = drawingOf(component);
  return <Draw component={component} />;
}

/**
 * Says how components of a class are drawn. It runs again whenever something that it has read changes.
 * Hooks have their place in what it draws: for a hidden component it isn't called.
 */
export function drawComponents<C extends Component>(
  Class: abstract new (...args: never[]) => C,
  draw: (component: C) => ReactNode,
): void {
  drawings.set(
    Class,
    observer(({ component }: { component: Component }) => (component.hidden ? null : draw(component as C))),
  );
}

function drawingOf(component: Component): Drawing {
  for (let Class = component.constructor as AnyClass; Class.prototype; Class = Object.getPrototypeOf(Class)) {
    const draw = drawings.get(Class);
    if (draw) return draw;
  }
  throw new Error(`Nothing says how a "${component.type}" is drawn.`);
}
