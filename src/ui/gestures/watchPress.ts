import { clock, type Timer } from "../../base/dates/clock";
import { wasReleasedElsewhere } from "./followPointer";
import { swallowClick } from "./swallowClick";

interface Drag {
  /** How far the pointer has gone since it went down, in pixels. */
  byX: number;
  byY: number;
  event: PointerEvent;
}

export interface Pinch {
  /** The fingers' distance, compared with the one at the start. */
  scale: number;
  /** The middle between the fingers. */
  x: number;
  y: number;
}

/** What a press can turn into. Each press ends with exactly one of click, long press, end or cancel. */
export interface PressHandlers {
  press?(event: PointerEvent): void;
  click?(event: PointerEvent): void;
  /** The finger or button stayed where it was for half a second. False: it may still become a click. */
  longPress?(event: PointerEvent): unknown;
  drag?(drag: Drag): void;
  pinch?(pinch: Pinch): void;
  /** A drag or a pinch is over. */
  end?(): void;
  /** The browser took the press over, to scroll for example. */
  cancel?(): void;
}

const LONG_AFTER = 500;
/** A finger never stays quite still. */
const TOLERANCE = 8;

/**
 * Follows presses on an element, be it by mouse, finger or pen. Returns the function that ends this.
 * An element that is dragged or pinched by fingers needs the style `touch-action`, or the browser scrolls.
 */
export function watchPress(element: HTMLElement, on: PressHandlers): () => void {
  const presses = new Presses(on);
  const down = (event: PointerEvent) => presses.down(event);
  element.addEventListener("pointerdown", down);
  return () => {
    element.removeEventListener("pointerdown", down);
    presses.stop();
  };
}

class Presses {
  readonly #pointers = new Map<number, PointerEvent>();
  #start: PointerEvent | undefined;
  #distance = 0;
  #state: "none" | "pressed" | "long" | "dragged" | "pinched" = "none";
  #timer: Timer | undefined;
  #listening: AbortController | undefined;

  constructor(readonly on: PressHandlers) {}

  down(event: PointerEvent): void {
    if (event.pointerType === "mouse" && event.button !== 0) return;
    this.#pointers.set(event.pointerId, event);
    if (this.#pointers.size === 2 && this.on.pinch) this.#startPinch();
    if (this.#pointers.size > 1) return;
    this.#start = event;
    this.#state = "pressed";
    this.#followPointers();
    this.#timer = clock.setTimeout(() => this.#stay(event), LONG_AFTER);
    this.on.press?.(event);
  }

  #move(event: PointerEvent): void {
    if (!this.#pointers.has(event.pointerId) || !this.#start) return;
    if (wasReleasedElsewhere(event)) {
      this.#cancel(event);
      return;
    }
    this.#pointers.set(event.pointerId, event);
    if (this.#state === "pinched") {
      this.#tellPinch();
      return;
    }
    const byX = event.clientX - this.#start.clientX;
    const byY = event.clientY - this.#start.clientY;
    if (this.#state === "pressed" && Math.hypot(byX, byY) > TOLERANCE) this.#turnInto("dragged");
    if (this.#state === "dragged") this.on.drag?.({ byX, byY, event });
  }

  #up(event: PointerEvent): void {
    if (!this.#pointers.delete(event.pointerId) || this.#pointers.size) return;
    const state = this.#state;
    this.stop();
    if (state === "long" || (state === "dragged" && this.on.drag)) swallowClick();
    if (state === "pressed") this.on.click?.(event);
    else if (state !== "long") this.on.end?.();
  }

  #cancel(event: PointerEvent): void {
    if (!this.#pointers.has(event.pointerId)) return;
    this.stop();
    this.on.cancel?.();
  }

  stop(): void {
    clock.clearTimeout(this.#timer);
    this.#listening?.abort();
    this.#pointers.clear();
    this.#state = "none";
  }

  #stay(event: PointerEvent): void {
    if (this.on.longPress && this.on.longPress(event) !== false) this.#state = "long";
  }

  #turnInto(state: "dragged" | "pinched"): void {
    clock.clearTimeout(this.#timer);
    this.#state = state;
  }

  /** On the whole page: a fast pointer leaves the element before it is known that it drags. */
  #followPointers(): void {
    this.#listening = new AbortController();
    const { signal } = this.#listening;
    addEventListener("pointermove", (event) => this.#move(event), { signal });
    addEventListener("pointerup", (event) => this.#up(event), { signal });
    addEventListener("pointercancel", (event) => this.#cancel(event), { signal });
  }

  #startPinch(): void {
    this.#turnInto("pinched");
    this.#distance = this.#measure().distance;
  }

  #tellPinch(): void {
    const { distance, x, y } = this.#measure();
    if (this.#pointers.size === 2) this.on.pinch?.({ scale: distance / this.#distance, x, y });
  }

  #measure(): { distance: number; x: number; y: number } {
    const [one, other = one] = [...this.#pointers.values()];
    const distance = Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY);
    return { distance, x: (one.clientX + other.clientX) / 2, y: (one.clientY + other.clientY) / 2 };
  }
}
