import {
  defaultKeyExtractor,
  defaultRangeExtractor,
  elementScroll,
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
import { windowStack } from "../../windows/WindowStack";
import type { GridModel } from "../GridModel";
import type { GridView, RowPlace } from "../GridView";
import type { Row } from "../rows/Row";
import { hasKeys } from "./FirstWord";

/** Rows beyond the edges of the view that are drawn, too. */
const OVERSCAN = 6;

type Scrolled = Virtualizer<Element, HTMLDivElement, string | number>;

/** The rows to draw: those in view, and the one that is edited. */
export function useRowWindow<R extends Entity>(grid: GridModel<R>) {
  const root = useRef<HTMLDivElement>(null);
  const canvas = useRef<HTMLDivElement>(null);
  const scroller = useRef<Element>(null);
  const [margin, setMargin] = useState(0);
  const { all } = grid.rows;
  const { fullHeight, drawsAll } = grid.settings;
  const { isMeasured } = grid;
  const rowHeight = grid.settings.estimatedRowHeight ?? grid.rowHeight;
  const identityAt = useCallback((index: number) => identityOf(all[index]), [all]);

  const virtualizer = useVirtualizer<Element, HTMLDivElement, string | number>({
    count: all.length,
    overscan: OVERSCAN,
    scrollMargin: margin,
    scrollPaddingStart: fullHeight ? 0 : margin,
    getScrollElement: () => {
      if (!fullHeight || !root.current) return root.current;
      scroller.current ??= scrollerAround(root.current);
      return scroller.current;
    },
    observeElementRect: observeRect,
    observeElementOffset: fullHeight ? joinScrolling : observeOffset,
    scrollToFn: fullHeight ? scrollIfElsewhere : elementScroll,
    estimateSize: () => rowHeight,
    anchorTo: grid.settings.growsAtTop ? "end" : "start",
    initialOffset: () => (fullHeight ? 0 : (grid.leftAtPlace?.index ?? 0) * rowHeight),
    // Only measured heights have to follow their rows.
    getItemKey: isMeasured ? identityAt : defaultKeyExtractor,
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
  const items = virtualizer.getVirtualItems().map(({ index, start }) => ({
    index,
    key: all[index].key,
    top: start - virtualizer.options.scrollMargin,
  }));
  return { root, canvas, items, height: virtualizer.getTotalSize(), measure };
}

/** Gives the model its view, and scrolls the grid back to where it was left. */
function useView<R extends Entity>(
  grid: GridModel<R>,
  virtualizer: Scrolled,
  root: RefObject<HTMLElement | null>,
): void {
  const { rowHeight } = grid;
  const { fullHeight } = grid.settings;
  useEffect(() => {
    const view: GridView = {
      scrollToRow: (index, align = "auto", animated = false) => {
        const glides = animated && !matchMedia("(prefers-reduced-motion: reduce)").matches;
        const behavior = glides ? "smooth" : "auto";
        const last = virtualizer.options.count - 1; // a new row is still to be drawn
        const edge =
          fullHeight && index >= last ? virtualizer.getOffsetForIndex(last, align)?.[1] : undefined;
        // To the virtualizer, the last row ends where the scrolled page does. That can go on below the grid.
        if (edge === "end")
          virtualizer.scrollToOffset(virtualizer.measurementsCache[last].end, { align: "end", behavior });
        // Told to keep it in view, it would go there once the row gets higher with its editor.
        else if (edge !== "auto") virtualizer.scrollToIndex(index, { align, behavior });
        // The browser reports it a moment later. Drawn only then, the row would miss the first key that is typed.
        const isDrawn = virtualizer.getVirtualItems().some((item) => item.index === index);
        if (!glides && !isDrawn)
          virtualizer.scrollElement?.dispatchEvent(new Event("scroll", { bubbles: true }));
      },
      scrollToColumn: (place) => root.current && scrollToColumn(grid, root.current, place),
      scrollToOffset: (top) => virtualizer.scrollToOffset(top),
      get scrollTop() {
        return virtualizer.scrollOffset ?? 0;
      },
      get place() {
        const top = virtualizer.scrollOffset ?? 0;
        const height = virtualizer.getTotalSize();
        const isAtEnd = top + (virtualizer.scrollRect?.height ?? 0) > height - 1;
        // Narrower, its rows are higher: it would come back somewhere before its end.
        if (grid.settings.growsAtTop && isAtEnd) return { index: grid.rows.all.length - 1, above: height };
        const row = virtualizer.getVirtualItemForOffset(top);
        return { index: row?.index ?? 0, above: top - (row?.start ?? 0) };
      },
      get rowsPerPage() {
        return Math.max(1, Math.floor((virtualizer.scrollRect?.height ?? 0) / rowHeight) - 1);
      },
      focus: () => root.current && windowStack.focus(root.current),
      get hasFocus() {
        return hasKeys(root.current, document.activeElement);
      },
    };
    grid.view = view;
    const backToPlace = when(
      () => grid.rows.all.length > 0,
      () => {
        if (fullHeight) return;
        if (grid.leftAtPlace) settleAt(virtualizer, grid.leftAtPlace);
        else if (grid.leftAt) view.scrollToOffset(grid.leftAt);
      },
    );
    return () => {
      backToPlace();
      grid.leftAt = view.scrollTop;
      if (grid.isMeasured && !fullHeight) grid.leftAtPlace = view.scrollTop ? view.place : undefined;
      if (grid.view === view) grid.view = undefined;
    };
  }, [grid, virtualizer, root, rowHeight, fullHeight]);
}

/** Scrolls as little as it takes. Frozen columns cover what lies beneath them. */
function scrollToColumn<R extends Entity>({ columns }: GridModel<R>, root: HTMLElement, place: number): void {
  const { shown, widths } = columns;
  if (!shown[place] || shown[place].locked) return;
  const widthOf = (counts: (at: number) => boolean) =>
    widths.reduce((sum, width, at) => (counts(at) ? sum + width : sum), 0);
  const most = widthOf((at) => at < place && !shown[at].locked);
  const least = widthOf((at) => at <= place || shown[at].locked === "right") - root.clientWidth;
  root.scrollLeft = Math.min(Math.max(root.scrollLeft, least), most);
}

/** The rows above the place are measured as they are drawn, and move it: it is taken again for a few frames. */
function settleAt(virtualizer: Scrolled, place: RowPlace, frames = 3): void {
  const { scrollElement, measurementsCache } = virtualizer;
  const row = measurementsCache[place.index];
  if (!scrollElement || !row) return;
  scrollElement.scrollTop = row.start + place.above;
  if (frames) requestAnimationFrame(() => settleAt(virtualizer, place, frames - 1));
}

function identityOf<R extends Entity>(row: Row<R>): string | number {
  return row.kind === "record" ? row.record.keyNumber : row.key;
}

function editedIndex<R extends Entity>({ editing, rows }: GridModel<R>): number {
  return editing.edit ? rows.indexOf(editing.edit.row.key) : -1;
}

function withIndex(indexes: number[], index: number): number[] {
  if (index < 0 || indexes.includes(index)) return indexes;
  return [...indexes, index].sort((a, b) => a - b);
}

/** A grid that appears in something scrolled starts from there. The virtualizer would scroll that back to the top. */
function joinScrolling(instance: Scrolled, tell: (offset: number, isScrolling: boolean) => void) {
  tell(instance.scrollElement?.scrollTop ?? 0, false);
  return observeOffset(instance, tell);
}

/** A fling ends with any call to scroll, even one to the present place. */
const scrollIfElsewhere: typeof elementScroll = (offset, options, instance) => {
  const goal = offset + (options.adjustments ?? 0);
  if (goal !== instance.scrollElement?.scrollTop) elementScroll(offset, options, instance);
};

// The page reports scrolling by other events than an element does, and its element is as high as its content.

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
    clock.clearTimeout(rest); // not every browser reports when scrolling ends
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
