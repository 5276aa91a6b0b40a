import { useLayoutEffect, useState } from "react";

/** The inner width of an element in pixels, kept up to date; 0 while there is none. */
export function useWidth(element: HTMLElement | null): number {
  const [width, setWidth] = useState(0);
  useLayoutEffect(() => {
    if (!element) return;
    setWidth(innerWidthOf(element)); // the observer's first word comes too late for the first paint
    const observer = new ResizeObserver(() => setWidth(innerWidthOf(element)));
    observer.observe(element);
    return () => observer.disconnect();
  }, [element]);
  return width;
}

function innerWidthOf(element: HTMLElement): number {
  const { paddingLeft, paddingRight } = getComputedStyle(element);
  return (
    Math.max(0, element.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight)) || 0
  );
}
