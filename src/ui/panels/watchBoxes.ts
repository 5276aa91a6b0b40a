/** Calls back when one of the elements may have moved or changed its size. Returns the function that ends this. */
export function watchBoxes(elements: Element[], changed: () => void): () => void {
  let callOff = () => {};
  const resized = () => {
    changed();
    callOff();
    callOff = afterLayout(changed);
  };
  const scrolled = ({ target }: Event) => {
    // Scrolling moves what lies within, not the scrolled element itself.
    if (elements.some((element) => element !== target && target instanceof Node && target.contains(element)))
      changed();
  };
  const sizes = new ResizeObserver(changed);
  for (const element of elements) sizes.observe(element);
  window.addEventListener("resize", resized);
  window.addEventListener("scroll", scrolled, { capture: true, passive: true });
  return () => {
    callOff();
    sizes.disconnect();
    window.removeEventListener("resize", resized);
    window.removeEventListener("scroll", scrolled, { capture: true });
  };
}

/**
 * Calls back when a page that has another size is laid out. That takes two frames, as its parts follow one another.
 * Returns the function that calls it off.
 */
export function afterLayout(laidOut: () => void): () => void {
  let frame = requestAnimationFrame(() => {
    frame = requestAnimationFrame(laidOut);
  });
  return () => cancelAnimationFrame(frame);
}
