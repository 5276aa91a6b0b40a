import { scrollerAround } from "./scrollerAround";

/** With the pointer so near to an edge, the content begins to move; the nearer, the faster. */
const REACH = 40;
const FASTEST = 16;

interface Point {
  clientX: number;
  clientY: number;
}

/** Scrolls whatever lies under a pointer while it is near an edge. */
export class EdgeScroll {
  #point: Point | undefined;
  #frame = 0;

  /** The pointer is here now. `scrolled` is called after each step, since other things lie under it then. */
  follow(point: Point, scrolled: () => void): void {
    this.#point = point;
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
    const under = point && document.elementFromPoint(point.clientX, point.clientY);
    const scroller = under && scrollerAround(under);
    if (!scroller || !scrollAt(scroller, point)) return;
    scrolled();
    this.#frame = requestAnimationFrame(() => this.#step(scrolled));
  }
}

function scrollAt(scroller: Element, { clientX, clientY }: Point): boolean {
  const box = scroller.getBoundingClientRect();
  const { scrollTop, scrollLeft } = scroller;
  const right = Math.min(box.right, innerWidth);
  const bottom = Math.min(box.bottom, innerHeight);
  scroller.scrollTop += speed(clientY, Math.max(box.top, 0), bottom);
  scroller.scrollLeft += speed(clientX, Math.max(box.left, 0), right);
  return scroller.scrollTop !== scrollTop || scroller.scrollLeft !== scrollLeft;
}

function speed(at: number, from: number, to: number): number {
  const before = Math.max(0, REACH - (at - from));
  const after = Math.max(0, REACH - (to - at));
  return Math.round((Math.min(after, REACH) - Math.min(before, REACH)) * (FASTEST / REACH));
}
