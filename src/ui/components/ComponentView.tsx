import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";
import type { Component, ComponentClass } from "../Component";

type Drawing = (props: { component: Component }) => ReactNode;
type AnyClass = abstract new (...args: never[]) => Component;

const drawings = new Map<AnyClass, Drawing>();

/** Draws any component, each as its class, or the nearest one above it, is drawn. */
export function ComponentView({ component }: { component: Component }): ReactNode {
  const Draw = drawingOf(component.constructor as ComponentClass);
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

function drawingOf(Class: AnyClass): Drawing {
  const known = drawings.get(Class);
  if (known) return known;
  const Base = Object.getPrototypeOf(Class) as AnyClass | null;
  if (!Base?.prototype) throw new Error(`Nothing says how a ${Class.name} is drawn.`);
  const inherited = drawingOf(Base);
  drawings.set(Class, inherited);
  return inherited;
}
