import { type RefObject, useEffect } from "react";

const PIXELS_PER_LINE = 40;

/**
 * Scrolls by itself: on a fast wheel, the browser would show the new place before its rows are drawn.
 * At its end the wheel goes on to whatever lies around.
 */
export function useWheel(root: RefObject<HTMLElement | null>, isOn: boolean): void {
  useEffect(() => {
    const element = root.current;
    if (!element || !isOn) return;
    const scroll = (event: WheelEvent) => {
      const isVertical = Math.abs(event.deltaY) > Math.abs(event.deltaX);
      if (event.ctrlKey || event.shiftKey || !isVertical) return;
      const before = element.scrollTop;
      element.scrollTop += event.deltaMode ? event.deltaY * PIXELS_PER_LINE : event.deltaY;
      if (element.scrollTop !== before) event.preventDefault();
    };
    element.addEventListener("wheel", scroll, { passive: false });
    return () => element.removeEventListener("wheel", scroll);
  }, [root, isOn]);
}
