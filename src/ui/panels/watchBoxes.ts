/** Calls back when one of the elements may have moved or changed its size. Returns the function that ends this. */
export function watchBoxes(elements: Element[], changed: () => void): () => void {
  const scrolled = ({ target }: Event) => {
    // Scrolling moves what lies within, not the scrolled element itself.
    if (elements.some((element) => element !== target && target instanceof Node && target.contains(element)))
      changed();
  };
  const sizes = new ResizeObserver(changed);
  for (const element of elements) sizes.observe(element);
  window.addEventListener("resize", changed);
  window.addEventListener("scroll", scrolled, { capture: true, passive: true });
  return () => {
    sizes.disconnect();
    window.removeEventListener("resize", changed);
    window.removeEventListener("scroll", scrolled, { capture: true });
  };
}
