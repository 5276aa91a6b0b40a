import { EdgeScroll } from "./edgeScroll";
import "./carry.css";

/** Something on its way to another place of the page. */
export interface Carried<Load = unknown> {
  readonly load: Load;
  readonly clientX: number;
  readonly clientY: number;
}

/** An element that takes what is dropped on it. */
export interface DropPlace {
  /** The pointer is over it. False: it doesn't take this, or not here. */
  over(carried: Carried): boolean;
  leave?(): void;
  drop(carried: Carried): void;
}

const places = new Map<Element, DropPlace>();
const tolerance = 5;
const heldAfter = 300;

/** Makes an element take what is carried to it. Of several around the pointer the innermost is asked. */
export function dropPlace(element: Element, place: DropPlace): () => void {
  places.set(element, place);
  return () => places.delete(element);
}

/**
 * Carries something from a pressed element to wherever it is dropped: with a mouse as soon as it moves,
 * with a finger when it has stayed a moment, so that swiping still scrolls. Escape gives up.
 */
export function carry(
  press: PointerEvent,
  describe: () => { load: unknown; text: string } | undefined,
): void {
  const listening = new AbortController();
  const { signal } = listening;
  const isTouch = press.pointerType === "touch";
  let carrying: Carrying | undefined;
  const start = (at: PointerEvent) => {
    const described = describe();
    if (described) carrying = new Carrying(described.load, described.text, at);
    else end();
  };
  const held = isTouch ? setTimeout(() => start(press), heldAfter) : undefined;
  const end = () => {
    clearTimeout(held);
    listening.abort();
    carrying?.end();
  };
  const move = (event: PointerEvent) => {
    if (event.pointerId !== press.pointerId) return;
    const hasMoved = Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY) > tolerance;
    if (carrying) carrying.moveTo(event);
    else if (hasMoved && isTouch) end();
    else if (hasMoved) start(event);
  };
  const drop = () => {
    carrying?.drop();
    if (carrying) window.addEventListener("click", swallow, { capture: true, once: true });
    setTimeout(() => window.removeEventListener("click", swallow, true));
    end();
  };
  addEventListener("pointermove", move, { signal });
  addEventListener("pointerup", drop, { signal });
  addEventListener("pointercancel", end, { signal });
  addEventListener("touchmove", (event) => carrying && event.preventDefault(), { signal, passive: false });
  addEventListener("keydown", (event) => event.key === "Escape" && end(), { signal, capture: true });
}

/** The release that drops something is no click. */
function swallow(event: Event): void {
  event.stopPropagation();
  event.preventDefault();
}

class Carrying {
  readonly #label = document.createElement("div");
  readonly #scroll = new EdgeScroll();
  #carried: Carried;
  #place: DropPlace | undefined;
  #isTaken = false;

  constructor(load: unknown, text: string, at: PointerEvent) {
    this.#label.className = "carried";
    this.#label.textContent = text;
    document.body.append(this.#label);
    this.#carried = { load, clientX: at.clientX, clientY: at.clientY };
    getSelection()?.removeAllRanges();
    document.body.classList.add("carrying");
    this.#look();
  }

  moveTo({ clientX, clientY }: PointerEvent): void {
    this.#carried = { load: this.#carried.load, clientX, clientY };
    this.#scroll.follow(this.#carried, () => this.#look());
    this.#look();
  }

  drop(): void {
    if (this.#isTaken) this.#place?.drop(this.#carried);
  }

  end(): void {
    this.#scroll.stop();
    this.#place?.leave?.();
    this.#label.remove();
    document.body.classList.remove("carrying");
  }

  #look(): void {
    const { clientX, clientY } = this.#carried;
    const place = placeAt(document.elementFromPoint(clientX, clientY));
    if (place !== this.#place) this.#place?.leave?.();
    this.#place = place;
    this.#isTaken = place?.over(this.#carried) ?? false;
    this.#label.classList.toggle("refused", !this.#isTaken);
    this.#label.style.translate = `${clientX + 12}px ${clientY + 12}px`;
  }
}

function placeAt(element: Element | null): DropPlace | undefined {
  for (let around = element; around; around = around.parentElement) {
    const place = places.get(around);
    if (place) return place;
  }
  return undefined;
}
