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
 * near an edge must first go half the way to it, or away from it and back: what is dragged along the edge stays in its row.
 */
export class EdgeScroll {
  #point: Point | undefined;
  #frame = 0;
  /** Where the pointer was pressed, until it has gone elsewhere. */
  readonly #press: Partial<Point>;

  constructor({ clientX, clientY }: Point) {
    this.#press = { clientX, clientY };
  }

  /** The pointer is here now. `scrolled` is called after each step, since other things lie under it then. */
  follow(point: Point, scrolled: () => void): void {
    this.#point = point;
    for (const side of ["clientX", "clientY"] as const)
      if (Math.abs(point[side] - (this.#press[side] ?? 0)) > REACH) this.#press[side] = undefined;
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
    const under = point && document.elementFromPoint(...withinPage(point));
    const scroller = under && scrollerAround(under);
    if (!scroller || !scrollAt(scroller, point, this.#press)) return;
    scrolled();
    this.#frame = requestAnimationFrame(() => this.#step(scrolled));
  }
}

function withinPage({ clientX, clientY }: Point): [x: number, y: number] {
  return [clamp(clientX, 0, innerWidth - 1), clamp(clientY, 0, innerHeight - 1)];
}

function scrollAt(scroller: Element, point: Point, press: Partial<Point>): boolean {
  const box = scroller.getBoundingClientRect();
  const { scrollTop, scrollLeft } = scroller;
  const right = Math.min(box.right, innerWidth);
  const bottom = Math.min(box.bottom, innerHeight);
  scroller.scrollTop += speed(point.clientY, press.clientY, Math.max(box.top, 0), bottom);
  scroller.scrollLeft += speed(point.clientX, press.clientX, Math.max(box.left, 0), right);
  return scroller.scrollTop !== scrollTop || scroller.scrollLeft !== scrollLeft;
}

function speed(at: number, pressedAt: number | undefined, from: number, to: number): number {
  if (pressedAt === undefined) return pull(to - at) - pull(at - from);
  return pull(to - at, to - pressedAt) - pull(at - from, pressedAt - from);
}

/** How strongly an edge pulls, by the pointer's distance from it now and when it was pressed: below 0 outside. */
function pull(distance: number, pressedAt = Number.POSITIVE_INFINITY): number {
  const reach = pressedAt < 0 ? REACH : Math.min(REACH, pressedAt / 2, pressedAt - DRIFT);
  return Math.ceil(clamp(reach - distance, 0, REACH) * (FASTEST / REACH));
}
