const FOCUSABLE = "a[href], input:enabled, textarea:enabled, button:enabled, [tabindex='0']";

/** What Tab leads to within an element, in its order, once no window or mask lies over it. */
export function tabStops(element: Element): HTMLElement[] {
  const takers = [...element.querySelectorAll<HTMLElement>(FOCUSABLE)];
  return takers.filter(
    (taker) => taker.tabIndex >= 0 && taker.getClientRects().length > 0 && isStopOfGroup(taker, takers),
  );
}

/** Tab stops once at radio buttons that belong together: at the chosen one, else at the first. */
function isStopOfGroup(taker: HTMLElement, takers: readonly HTMLElement[]): boolean {
  if (!isRadio(taker) || !taker.name) return true;
  const group = takers.filter(isRadio).filter(({ name }) => name === taker.name);
  return taker === (group.find(({ checked }) => checked) ?? group[0]);
}

function isRadio(element: HTMLElement): element is HTMLInputElement {
  return element instanceof HTMLInputElement && element.type === "radio";
}
