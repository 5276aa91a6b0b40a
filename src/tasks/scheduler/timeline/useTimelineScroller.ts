import { compareStructural } from "mobx";
import { type RefObject, useEffect, useLayoutEffect, useRef } from "react";
import { type Carried, dropPlace } from "../../../ui/gestures/carry";
import { BarDrag, type Spot } from "./BarDrag";
import { DAY_WIDTH, type Line, type Resource, type TimelineModel } from "./TimelineModel";

type Scroller = RefObject<HTMLElement | null>;

/** Keeps the model and the element's scroll position alike, also while the axis grows to the left. */
export function useAxisScrolling<R extends Resource>(timeline: TimelineModel<R>, scroller: Scroller): void {
  const { firstDay, goal } = timeline;

  useLayoutEffect(() => {
    scroller.current?.scrollTo({ left: (timeline.leftDay - firstDay) * DAY_WIDTH });
  }, [timeline, scroller, firstDay]);

  useLayoutEffect(() => {
    const behavior = matchMedia("(prefers-reduced-motion: reduce)").matches ? "auto" : "smooth";
    if (goal !== undefined) scroller.current?.scrollTo({ left: (goal - firstDay) * DAY_WIDTH, behavior });
  }, [scroller, goal, firstDay]);

  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element) return;
    // A hidden element has no scroll position.
    const look = () => element.clientWidth && timeline.look(element.scrollLeft, element.clientWidth);
    const resizes = new ResizeObserver(look);
    look();
    resizes.observe(element);
    const listening = new AbortController();
    const options = { passive: true, signal: listening.signal };
    element.addEventListener("scroll", look, options);
    for (const input of ["wheel", "pointerdown"])
      element.addEventListener(input, () => timeline.dropGoal(), options);
    return () => {
      listening.abort();
      resizes.disconnect();
    };
  }, [timeline, scroller]);
}

/**
 * Keeps a row in its place when those above it get lower or higher: the one that a bar was dropped in, else the topmost.
 * During a glide, that would end it.
 */
export function useSteadyRows<R extends Resource>(timeline: TimelineModel<R>, scroller: Scroller): void {
  const { lines } = timeline;
  const before = useRef(lines);
  useLayoutEffect(() => {
    const element = scroller.current;
    const old = before.current;
    const { landedIn } = timeline;
    before.current = lines;
    timeline.landedIn = undefined;
    if (!element || old === lines || timeline.goal !== undefined) return;
    const tops = topsOf(old);
    const topmost =
      element.scrollTop && old.findLast(({ key }) => Number(tops.get(key)) <= element.scrollTop);
    const kept = landedIn ?? (topmost ? topmost.key : "");
    const top = topsOf(lines).get(kept);
    if (top !== undefined) element.scrollTop += top - (tops.get(kept) ?? top);
  }, [timeline, lines, scroller]);
}

/** Where each line starts, by its key. */
function topsOf(lines: readonly Line[]): ReadonlyMap<string, number> {
  const tops = new Map<string, number>();
  let top = 0;
  for (const { key, height } of lines) {
    tops.set(key, top);
    top += height;
  }
  return tops;
}

/** Shows where a dragged bar would land, and notifies the source when the bar has landed. */
export function useBarDrops<R extends Resource>(timeline: TimelineModel<R>, scroller: Scroller): void {
  useEffect(() => {
    const element = scroller.current;
    if (!element) return;
    const landingOf = ({ load, ...point }: Carried) =>
      load instanceof BarDrag ? load.landingAt(spotAt(timeline, element, point)) : undefined;
    return dropPlace(element, {
      over: (carried) => {
        timeline.holdRows();
        const bar = landingOf(carried);
        timeline.showPreview(bar && { bar, clientX: carried.clientX, clientY: carried.clientY });
        return Boolean(bar);
      },
      leave: () => timeline.releaseRows(),
      drop: (carried) => {
        const bar = landingOf(carried);
        const before = timeline.source.bars().find(({ id }) => id === bar?.id);
        if (bar && !compareStructural(bar, before)) timeline.source.onBarChange(bar);
      },
    });
  }, [timeline, scroller]);
}

/** Over the names, which cover the days beneath them, there is no row. */
export function spotAt(
  { firstDay }: { firstDay: number },
  scroller: Element | null,
  { clientX, clientY }: { clientX: number; clientY: number },
): Spot {
  const axis = scroller?.querySelector(".timeline-axis");
  if (!axis) throw new Error("Can't get Start Date from event.");
  const axisLeft = axis.getBoundingClientRect().left;
  const track = document.elementFromPoint(clientX, clientY)?.closest<HTMLElement>("[data-resource]");
  return { day: firstDay + (clientX - axisLeft) / DAY_WIDTH, resourceId: track?.dataset.resource };
}
