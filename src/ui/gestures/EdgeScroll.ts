import { clamp } from "../../base/numbers/clamp";
import { scrollerAround } from "./scrollerAround";

/** With the pointer so near to an edge, the content begins to move; the nearer, the faster. */
const REACH = 40;
const FASTEST = 16;
/** A hand that draws along an edge gets so much nearer without meaning it. */
const DRIFT = 8;

interface Point {
  clientX: number;
  clientY: number;
}

/**
 * Scrolls whatever lies under a pointer while it is near an edge, or has left the page there. A pointer that was pressed
 * near an edge, or came in over it, must first go half the way to it, or away from it and back: what is dragged along the
 * edge stays in its row, and what comes from outside finds everything in its place.
 */
export class EdgeScroll {
  #point: Point | undefined;
  #frame = 0;
  /** Where the pointer was pressed or came in, by what it scrolls there, until it has gone elsewhere. */
  readonly #starts = new Map<Element, Partial<Point>>();

  constructor(press: Point) {
    this.#startIn(scrollerAt(press), press);
  }

  /** The pointer is here now. `scrolled` is called after each step, since other things lie under it then. */
  follow(point: Point, scrolled: () => void): void {
    this.#point = point;
    for (const start of this.#starts.values())
      for (const side of ["clientX", "clientY"] as const)
        if (Math.abs(point[side] - (start[side] ?? 0)) > REACH) start[side] = undefined;
    if (!this.#frame) this.#frame = requestAnimationFrame(() => this.#step(scrolled));
  }

  stop(): void {
    cancelAnimationFrame(this.#frame);
    this.#frame = 0;
    this.#point = undefined;
  }

  #step(scrolled: () => void): void {
    this.#frame = 0;
    const point = this.#point;
    if (!point) return;
    const scroller = scrollerAt(point);
    if (!scrollAt(scroller, point, this.#startIn(scroller, point))) return;
    scrolled();
    this.#frame = requestAnimationFrame(() => this.#step(scrolled));
  }

  #startIn(scroller: Element, { clientX, clientY }: Point): Partial<Point> {
    const start = this.#starts.get(scroller) ?? { clientX, clientY };
    this.#starts.set(scroller, start);
    return start;
  }
}

/** What scrolls under a pointer, or where it has left the page. */
function scrollerAt({ clientX, clientY }: Point): Element {
  const [x, y] = [clamp(clientX, 0, innerWidth - 1), clamp(clientY, 0, innerHeight - 1)];
  return scrollerAround(document.elementFromPoint(x, y) ?? document.body);
}

function scrollAt(scroller: Element, point: Point, start: Partial<Point>): boolean {
  const box = scroller.getBoundingClientRect();
  const { scrollTop, scrollLeft } = scroller;
  const right = Math.min(box.right, innerWidth);
  const bottom = Math.min(box.bottom, innerHeight);
  scroller.scrollTop += speed(point.clientY, start.clientY, Math.max(box.top, 0), bottom);
  scroller.scrollLeft += speed(point.clientX, start.clientX, Math.max(box.left, 0), right);
  return scroller.scrollTop !== scrollTop || scroller.scrollLeft !== scrollLeft;
}

function speed(at: number, start: number | undefined, from: number, to: number): number {
  if (start === undefined) return pull(to - at) - pull(at - from);
  return pull(to - at, to - start) - pull(at - from, start - from);
}

/** How strongly an edge pulls, by the pointer's distance from it now and at its start: below 0 outside. */
function pull(distance: number, start = Number.POSITIVE_INFINITY): number {
  const reach = Math.min(REACH, start / 2, start - DRIFT);
  return Math.ceil(clamp(reach - distance, 0, REACH) * (FASTEST / REACH));
}
