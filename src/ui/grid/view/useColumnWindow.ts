import { type RefObject, useLayoutEffect } from "react";
import type { Entity } from "../../../base/records/Entity";
import type { GridModel } from "../GridModel";

/** In pixels: what keeps the arrow of a column's menu away from the header's text. */
const AROUND_MENU = 8;

/** Reports to the columns which part of them is in view, and marks the edges behind which there are more. */
export function useColumnWindow<R extends Entity>(
  grid: GridModel<R>,
  root: RefObject<HTMLElement | null>,
  canvas: RefObject<HTMLElement | null>,
): void {
  useLayoutEffect(() => {
    const element = root.current;
    const content = canvas.current;
    if (!element || !content) return;
    const look = () => {
      const { scrollLeft, clientWidth } = element;
      grid.columns.look(scrollLeft, clientWidth);
      // Past React: no row is drawn anew. What is as wide as the grid was when last drawn may still overflow.
      element.toggleAttribute("data-more-left", scrollLeft > 0);
      element.toggleAttribute("data-more-right", scrollLeft + clientWidth < content.offsetWidth - 1);
    };
    look();
    const observer = new ResizeObserver(() => {
      look();
      makeMenuRoom(grid, element);
      requestAnimationFrame(() => makeBarRoom(element)); // what lies around is observed, too
    });
    observer.observe(element);
    observer.observe(content);
    element.addEventListener("scroll", look, { passive: true });
    return () => {
      observer.disconnect();
      element.removeEventListener("scroll", look);
    };
  }, [grid, root, canvas]);
}

/** Some browsers draw the scrollbar over the last row: it gets room below that, and the shadows at the edges end above it. */
function makeBarRoom(element: HTMLElement): void {
  const { scrollWidth, clientWidth, offsetHeight, clientHeight, clientTop } = element;
  const isBarOutside = offsetHeight > clientHeight + 2 * clientTop;
  element.toggleAttribute("data-bar-over-rows", scrollWidth > clientWidth && !isBarOutside);
  element.style.setProperty("--height", `${element.clientHeight}px`);
}

/** A column's width was chosen for its text: where the arrow of its menu cuts that, the column gets wider by the arrow. */
function makeMenuRoom<R extends Entity>({ columns }: GridModel<R>, element: HTMLElement): void {
  if (columns.areSqueezed) return;
  const cut = columns.shown.flatMap((column, place) => {
    const header = element.querySelector(`[data-header="${CSS.escape(column.id)}"]`);
    const text = header?.querySelector(".grid-header-text");
    const menu = header?.querySelector<HTMLElement>(".grid-header-menu");
    const missing = text ? missingWidth(text) : 0;
    if (!menu || missing <= 0) return [];
    return [{ column, width: columns.widths[place], missing, menuWidth: menu.offsetWidth + AROUND_MENU }];
  });
  for (const { column, width, missing, menuWidth } of cut) column.makeMenuRoom(width, missing, menuWidth);
}

/** In whole pixels. A text that lacks a part of one ends in dots, too, but its scroll width is rounded. */
function missingWidth(text: Element): number {
  const content = document.createRange();
  content.selectNodeContents(text);
  const missing = content.getBoundingClientRect().width - text.getBoundingClientRect().width;
  return missing < 0.01 ? 0 : Math.ceil(missing);
}
