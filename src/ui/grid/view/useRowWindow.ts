import {
  defaultRangeExtractor,
  observeElementOffset,
  observeElementRect,
  type Range,
  type Rect,
  useVirtualizer,
  type Virtualizer,
} from "@tanstack/react-virtual";
import { untracked, when } from "mobx";
import { type RefObject, useCallback, useEffect, useLayoutEffect, useRef, useState } from "react";
import { clock, type Timer } from "../../../base/dates/clock";
import type { Entity } from "../../../base/records/Entity";
import { isPage, offsetIn, scrollerAround } from "../../gestures/scrollerAround";
import type { GridModel } from "../GridModel";
import type { GridView } from "../GridView";

/** Rows beyond the edges of the view that are drawn, too. */
const overscan = 6;

type Scrolled = Virtualizer<Element, HTMLDivElement, string>;

/** The rows to draw: those in view, and the one that is edited. */
export function useRowWindow<R extends Entity>(grid: GridModel<R>) {
  const root = useRef<HTMLDivElement>(null);
  const canvas = useRef<HTMLDivElement>(null);
  const scroller = useRef<Element>(null);
  const [margin, setMargin] = useState(0);
  const { all } = grid.rows;
  const { fullHeight, drawsAll } = grid.settings;
  const { rowHeight, isMeasured } = grid;

  const virtualizer = useVirtualizer<Element, HTMLDivElement, string>({
    count: all.length,
    overscan,
    scrollMargin: margin,
    scrollPaddingStart: fullHeight ? 0 : margin,
    getScrollElement: () => {
      if (!fullHeight || !root.current) return root.current;
      scroller.current ??= scrollerAround(root.current);
      return scroller.current;
    },
    observeElementRect: observeRect,
    observeElementOffset: observeOffset,
    estimateSize: () => rowHeight,
    getItemKey: useCallback((index: number) => all[index].key, [all]),
    rangeExtractor: useCallback(
      (range: Range) => {
        // Not tracked: where an edit begins, its row is in view, and stays drawn when the range changes.
        const edited = untracked(() => editedIndex(grid));
        return withIndex(defaultRangeExtractor(range), edited);
      },
      [grid],
    ),
  });

  useLayoutEffect(() => {
    const { scrollElement } = virtualizer;
    if (scrollElement && canvas.current) setMargin(offsetIn(scrollElement, canvas.current));
  });

  useView(grid, virtualizer, root);

  const measure = isMeasured ? virtualizer.measureElement : undefined;
  if (drawsAll) {
    // One below the other, as they come: on paper nothing scrolls.
    const items = all.map(({ key }, index) => ({ index, key, top: undefined }));
    return { root, canvas, items, height: undefined, measure };
  }
  const items = virtualizer
    .getVirtualItems()
    .map(({ index, key, start }) => ({ index, key, top: start - virtualizer.options.scrollMargin }));
  return { root, canvas, items, height: virtualizer.getTotalSize(), measure };
}

/** Gives the model a hold on what is drawn, and puts that back to where it was left. */
function useView<R extends Entity>(
  grid: GridModel<R>,
  virtualizer: Scrolled,
  root: RefObject<HTMLElement | null>,
): void {
  const { rowHeight } = grid;
  const { fullHeight } = grid.settings;
  useEffect(() => {
    const view = viewOf(virtualizer, rowHeight, () => root.current?.focus({ preventScroll: true }));
    grid.view = view;
    const backToPlace = when(
      () => grid.rows.all.length > 0,
      () => !fullHeight && grid.leftAt && view.scrollToOffset(grid.leftAt),
    );
    return () => {
      backToPlace();
      grid.leftAt = view.scrollTop;
      if (grid.view === view) grid.view = undefined;
    };
  }, [grid, virtualizer, root, rowHeight, fullHeight]);
}

function viewOf(virtualizer: Scrolled, rowHeight: number, focus: () => void): GridView {
  return {
    scrollToRow: (index, align = "auto") => virtualizer.scrollToIndex(index, { align }),
    scrollToOffset: (top) => virtualizer.scrollToOffset(top),
    get scrollTop() {
      return virtualizer.scrollOffset ?? 0;
    },
    get rowsPerPage() {
      return Math.max(1, Math.floor((virtualizer.scrollRect?.height ?? 0) / rowHeight) - 1);
    },
    focus,
  };
}

function editedIndex<R extends Entity>({ editing, rows }: GridModel<R>): number {
  return editing.edit ? rows.indexOf(editing.edit.row.key) : -1;
}

function withIndex(indexes: number[], index: number): number[] {
  if (index < 0 || indexes.includes(index)) return indexes;
  return [...indexes, index].sort((a, b) => a - b);
}

// The page tells of its scrolling by other events than an element does, and its element is as high as its content.

function observeRect(instance: Scrolled, tell: (rect: Rect) => void): (() => void) | undefined {
  if (!isPage(instance.scrollElement)) return observeElementRect(instance, tell) ?? undefined;
  const look = () => tell({ width: window.innerWidth, height: window.innerHeight });
  look();
  window.addEventListener("resize", look);
  return () => window.removeEventListener("resize", look);
}

function observeOffset(instance: Scrolled, tell: (offset: number, isScrolling: boolean) => void) {
  const { scrollElement } = instance;
  if (!scrollElement || !isPage(scrollElement)) return observeElementOffset(instance, tell);
  let rest: Timer | undefined;
  const look = () => {
    tell(scrollElement.scrollTop, true);
    clock.clearTimeout(rest); // not every browser tells when scrolling ends
    rest = clock.setTimeout(
      () => tell(scrollElement.scrollTop, false),
      instance.options.isScrollingResetDelay,
    );
  };
  document.addEventListener("scroll", look, { passive: true });
  return () => {
    clock.clearTimeout(rest);
    document.removeEventListener("scroll", look);
  };
}
