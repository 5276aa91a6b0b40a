import { type RefObject, useLayoutEffect } from "react";
import { pageSize } from "../pageSize";
import { align, type Box } from "./align";
import { watchBoxes } from "./watchBoxes";

/** What something is placed at: an element, or a point of the page such as the one that was clicked. */
export type Anchor = Element | { clientX: number; clientY: number; height?: number };

/** Keeps a fixed element at its anchor, whatever moves or grows. */
export function useAligned(
  ref: RefObject<HTMLElement | null>,
  anchor: Anchor,
  code?: string,
  keepsClear?: boolean,
): void {
  useLayoutEffect(() => {
    const element = ref.current;
    if (!element) return;
    const place = () => {
      const { scrollTop } = element;
      element.style.maxHeight = "";
      const size = { width: element.offsetWidth, height: element.offsetHeight };
      const { left, top, maxHeight } = align(size, boxOf(anchor), pageSize, code, keepsClear);
      Object.assign(element.style, { left: `${left}px`, top: `${top}px`, maxHeight: `${maxHeight}px` });
      element.scrollTop = scrollTop;
    };
    place();
    return watchBoxes([element, ...(anchor instanceof Element ? [anchor] : [])], place);
  }, [ref, anchor, code, keepsClear]);
}

function boxOf(anchor: Anchor): Box {
  if (anchor instanceof Element) return anchor.getBoundingClientRect();
  return { left: anchor.clientX, top: anchor.clientY, width: 0, height: anchor.height ?? 0 };
}
