import type { Component } from "../../ui/Component";
import { componentHooks } from "../../ui/Component";

/** What a form controller does with the components of its pages. */
export interface ComponentController {
  /** A second controller switches the first one off while it works. */
  isActive(): boolean;
  /** Prepares a component before it sets itself up. */
  initComponent(component: Component): void;
  /** Handles the events of the components that the controller has prepared. False stops an event. */
  hear(component: Component, event: string, args: readonly unknown[]): unknown;
}

/** The controllers that are set up, the last one at the end. The others wait until that one is done. */
const controllers: ComponentController[] = [];

/** Hands every component below a template page to the form controller that was set up last. */
export const Initializer = {
  get isActive(): boolean {
    return controllers.length > 0;
  },

  activate(controller: ComponentController): void {
    remove(controller);
    controllers.push(controller);
    componentHooks.before = initComponent;
    componentHooks.heard = (component, event, args) => activeController()?.hear(component, event, args);
  },

  /** Gives the place back to the controller that had it before. */
  deactivate(controller: ComponentController): void {
    remove(controller);
    if (controllers.length) return;
    componentHooks.before = undefined;
    componentHooks.heard = undefined;
  },
};

function remove(controller: ComponentController): void {
  const index = controllers.indexOf(controller);
  if (index >= 0) controllers.splice(index, 1);
}

function activeController(): ComponentController | undefined {
  const last = controllers.at(-1);
  return last?.isActive() ? last : undefined;
}

function initComponent(component: Component): void {
  const controller = activeController();
  if (controller && isOnTemplatePage(component)) controller.initComponent(component);
}

/** The editor of a cell and the button in one belong where their column does. */
function isOnTemplatePage(component: Component): boolean {
  const column = component.get("column") as Component | undefined;
  for (let at: Component | undefined = column ?? component; at; at = at.owner) {
    if (at.get("isTemplatePage")) return true;
  }
  return false;
}
