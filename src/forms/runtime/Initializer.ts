import type { Component } from "../../ui/Component";
import { componentHooks } from "../../ui/Component";

/** What a form controller does with the components of its pages. */
export interface ComponentController {
  /** A second controller switches the first one off while it works. */
  isActive(): boolean;
  /** Prepares a component before it sets itself up. */
  initComponent(component: Component): void;
  /** Hears the events of the components that it has prepared. False stops one. */
  hear(component: Component, event: string, args: readonly unknown[]): unknown;
}

let controller: ComponentController | undefined;

/** Hands every component below a template page to the form controller that is set up. There is one at a time. */
export const Initializer = {
  get isActive(): boolean {
    return controller !== undefined;
  },

  activate(next: ComponentController): void {
    controller = next;
    componentHooks.before = initComponent;
    componentHooks.heard = (component, event, args) => {
      return controller?.isActive() ? controller.hear(component, event, args) : undefined;
    };
  },

  deactivate(): void {
    controller = undefined;
    componentHooks.before = undefined;
    componentHooks.heard = undefined;
  },
};

function initComponent(component: Component): void {
  if (controller?.isActive() && isOnTemplatePage(component)) controller.initComponent(component);
}

/** The editor of a cell and the button in one belong where their column does. */
function isOnTemplatePage(component: Component): boolean {
  const column = component.get("column") as Component | undefined;
  for (let at: Component | undefined = column ?? component; at; at = at.owner) {
    if (at.get("isTemplatePage")) return true;
  }
  return false;
}
