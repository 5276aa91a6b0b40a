import type { Component } from "../../../ui/Component";
import type { OpenForm } from "../OpenForm";

const last = new WeakMap<Component, Promise<unknown>>();

/**
 * Works on a component's files once everything begun before is done, so that what the user did last is what stays.
 * The form isn't left before it is done.
 */
export function inTurn<T>(form: OpenForm, component: Component, work: () => Promise<T>): Promise<T> {
  const turn = (last.get(component) ?? Promise.resolve()).then(work, work);
  last.set(component, turn);
  return form.store(turn);
}
