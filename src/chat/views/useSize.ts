/*
 * Measures an element with a `ResizeObserver` and draws the component again when its size changes.
 * Until the first report the size is 0 by 0, which callers must be able to handle.
 */
import { type RefObject, useLayoutEffect, useState } from "react";
import type { Size } from "../../base/numbers/scale";

/** The inner size of an element, kept up to date. */
export function useSize(element: RefObject<HTMLElement | null>): Size {
  const [size, setSize] = useState({ width: 0, height: 0 });
  useLayoutEffect(() => {
    if (!element.current) return;
    const observer = new ResizeObserver(([{ contentRect }]) =>
      setSize({ width: contentRect.width, height: contentRect.height }),
    );
    observer.observe(element.current);
    return () => observer.disconnect();
  }, [element]);
  return size;
}
