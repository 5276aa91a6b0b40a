import { runInAction } from "mobx";
import type { ReactNode } from "react";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";

/** Draws a page until it is laid out, in a box with the given style. */
export function draw(page: ReactNode, style = "") {
  const element = document.body.appendChild(document.createElement("div"));
  element.style.cssText = style;
  const root = createRoot(element);
  drawNow(() => root.render(page));
  return {
    element,
    inputs: element.getElementsByTagName("input"),
    close() {
      root.unmount();
      element.remove();
    },
  };
}

/** Does something, draws what follows from it, and lays that out. */
export function drawNow(work: () => unknown): void {
  flushSync(() => void work());
  document.body.getBoundingClientRect();
}

/** The same for changes that count as one. */
export function changeNow(work: () => unknown): void {
  drawNow(() => runInAction(work));
}

/** Types a text as the browser reports it. */
export function typeInto(input: HTMLInputElement, text: string): void {
  const setter = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")?.set;
  drawNow(() => {
    setter?.call(input, text);
    input.dispatchEvent(new Event("input", { bubbles: true }));
  });
}
