/** Lets an element grow out of another one, such as the button that opened it. */
export function growFrom(element: Element, origin: Element): void {
  if (!origin.isConnected || matchMedia("(prefers-reduced-motion: reduce)").matches) return;
  const from = origin.getBoundingClientRect();
  const to = element.getBoundingClientRect();
  const x = from.left + from.width / 2 - to.left - to.width / 2;
  const y = from.top + from.height / 2 - to.top - to.height / 2;
  const size = Math.max(0.05, from.width / to.width);
  const start = { transform: `translate(${x}px, ${y}px) scale(${size})`, opacity: 0.3 };
  element.animate([start, { transform: "none", opacity: 1 }], { duration: 180, easing: "ease-out" });
}
