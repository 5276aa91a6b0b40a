import type { Component } from "../../ui/Component";
import { componentAt } from "../../ui/components/componentAt";
import { isMobile } from "../../ui/fields/device";
import { TextField } from "../../ui/fields/TextField";
import { opening } from "../../ui/gestures/opening";

const ENTRIES = "input:enabled:not([type=file]), textarea:enabled, [role=grid]";

/**
 * Whoever opens or adds a part of a form goes on in its first field, without a click. On phones, the keyboard would cover half
 * of the page. Where something else than a text comes first, keys that scroll the page would answer it. With `ifSeen`, nobody
 * types into what is out of sight.
 */
export function focusFirstField(part: Component, { ifSeen = false } = {}): void {
  opening.done();
  if (isMobile || !part.element) return;
  for (const entry of part.element.querySelectorAll(ENTRIES)) {
    const field = componentAt(part, entry);
    if (field?.isReadOnly) continue;
    if (field instanceof TextField && !(ifSeen && isOutOfSight(entry))) field.offerFocus();
    return;
  }
}

function isOutOfSight(element: Element): boolean {
  const { top, bottom } = element.getBoundingClientRect();
  return top < 0 || bottom > window.innerHeight;
}
