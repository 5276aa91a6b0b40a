/**
 * A size that the element itself sets ("border-top-width: 2px" gives 2); 0 when it has none or doesn't show it.
 * @public
 */
export function measureStyle(element: HTMLElement, property: string): number {
  const name = property.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);
  const computed = Number.parseFloat(getComputedStyle(element).getPropertyValue(name));
  const own = Number.parseFloat(element.style.getPropertyValue(name));
  return computed > 0 && own ? own : 0;
}
