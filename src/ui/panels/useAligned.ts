import { type RefObject, useLayoutEffect } from "react";
import { pageSize } from "../pageSize";
import { align, type Box } from "./align";
import { watchBoxes } from "./watchBoxes";

/** What something is placed at: an element, or a point of the page such as the one that was clicked. */
export type Anchor = Element | { clientX: number; clientY: number; height?: number };

export interface Alignment {
  /** The element's corner and the anchor's: see `align`. */
  align?: string;
  /** Scrolls where there is too little room beside its anchor, instead of covering that. */
  keepsClear?: boolean;
  /** What is typed into the anchor, a field that grows by each pick. Until it changes, the list stays under the finger. */
  typed?: string;
}

/** Keeps a fixed element at its anchor, whatever moves or grows. */
export function useAligned(
  ref: RefObject<HTMLElement | null>,
  anchor: Anchor,
  { align: code, keepsClear, typed }: Alignment,
): void {
  useLayoutEffect(() => {
    const element = ref.current;
    if (!element) return;
    const first = boxOf(anchor);
    const place = () => {
      const { scrollTop } = element;
      element.style.maxHeight = "";
      const size = { width: element.offsetWidth, height: element.offsetHeight };
      const target = boxOf(anchor);
      if (typed !== undefined && target.width === first.width) target.height = first.height;
      const { left, top, maxHeight } = align(size, target, pageSize, code, keepsClear);
      Object.assign(element.style, { left: `${left}px`, top: `${top}px`, maxHeight: `${maxHeight}px` });
      element.scrollTop = scrollTop;
    };
    place();
    return watchBoxes([element, ...(anchor instanceof Element ? [anchor] : [])], place);
  }, [ref, anchor, code, keepsClear, typed]);
}

function boxOf(anchor: Anchor): Box {
  if (anchor instanceof Element) {
    const { left, top, width, height } = anchor.getBoundingClientRect();
    return { left, top, width, height };
  }
  return { left: anchor.clientX, top: anchor.clientY, width: 0, height: anchor.height ?? 0 };
}
