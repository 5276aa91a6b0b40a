import { type RefObject, useLayoutEffect } from "react";
import type { Entity } from "../../../base/records/Entity";
import type { GridModel } from "../GridModel";

/** Tells the columns which part of them is in view. */
export function useColumnWindow<R extends Entity>(grid: GridModel<R>, root: RefObject<HTMLElement | null>) {
  useLayoutEffect(() => {
    const element = root.current;
    if (!element) return;
    const look = () => {
      grid.columns.look(element.scrollLeft, element.clientWidth);
      element.toggleAttribute("data-scrolled", element.scrollLeft > 0); // past React: no row is drawn anew
    };
    look();
    const observer = new ResizeObserver(look);
    observer.observe(element);
    element.addEventListener("scroll", look, { passive: true });
    return () => {
      observer.disconnect();
      element.removeEventListener("scroll", look);
    };
  }, [grid, root]);
}
