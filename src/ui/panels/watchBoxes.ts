import { reaction } from "mobx";
import { pageSize } from "../pageSize";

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
  const endRoom = onNewRoom(resized);
  window.addEventListener("scroll", scrolled, { capture: true, passive: true });
  return () => {
    callOff();
    sizes.disconnect();
    endRoom();
    window.removeEventListener("scroll", scrolled, { capture: true });
  };
}

/** Calls back when the page has more or less room: a phone is turned, or shows its keyboard. Returns the function that ends this. */
export function onNewRoom(changed: () => void): () => void {
  return reaction(() => `${pageSize.width} ${pageSize.height}`, changed);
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
