import { EdgeScroll } from "./EdgeScroll";
import "./carry.css";
import { currentPress } from "./currentPress";
import { followPointer } from "./followPointer";
import { swallowClick } from "./swallowClick";

/** Something on its way to another place of the page. */
export interface Carried<Load = unknown> {
  readonly load: Load;
  readonly clientX: number;
  readonly clientY: number;
}

/** An element that takes what is dropped on it. */
export interface DropPlace {
  /** The pointer is over the element. False: the element doesn't take this, or not here. */
  over(carried: Carried): boolean;
  leave?(): void;
  drop(carried: Carried): void;
}

/** What is carried, and what the pointer says of it. */
interface Described {
  load: unknown;
  text: string;
  /** Is drawn centered under the pointer, in place of the text beside it. */
  image?: HTMLElement;
}

const places = new Map<Element, DropPlace>();
const TOLERANCE = 5;
const HELD_AFTER = 300;

/** Makes an element take what is carried to it. Of several around the pointer the innermost is asked. */
export function dropPlace(element: Element, place: DropPlace): () => void {
  places.set(element, place);
  return () => places.delete(element);
}

/**
 * Carries something from a pressed element to wherever it is dropped: with a mouse as soon as it moves,
 * with a finger when it has stayed a moment, so that swiping still scrolls. Escape gives up.
 * A handle needs the style `touch-action: none`: fingers don't scroll there, and carry at once, too.
 */
export function carry(
  press: PointerEvent,
  describe: () => Described | undefined,
  { byHandle = false } = {},
): void {
  new Carrying(press, describe, byHandle);
}

class Carrying {
  readonly #label = document.createElement("div");
  readonly #scroll: EdgeScroll;
  readonly #held: ReturnType<typeof setTimeout> | undefined;
  readonly #stopFollowing: () => void;
  #carried: Carried | undefined;
  #place: DropPlace | undefined;
  #isTaken = false;

  constructor(
    readonly press: PointerEvent,
    readonly describe: () => Described | undefined,
    byHandle: boolean,
  ) {
    this.#scroll = new EdgeScroll(press);
    if (press.pointerType === "touch" && !byHandle)
      this.#held = setTimeout(() => this.#start(press), HELD_AFTER);
    this.#stopFollowing = followPointer(press, {
      move: (event) => this.#move(event),
      drop: () => this.#drop(),
      giveUp: () => this.#end(),
    });
    addEventListener("touchmove", this.#holdPage, { passive: false });
  }

  #start(at: PointerEvent): void {
    currentPress.end();
    const described = this.describe();
    if (!described) {
      this.#leave();
      return;
    }
    this.#label.className = described.image ? "carried-image" : "carried";
    this.#label.append(described.image ?? described.text);
    this.#label.hidden = !described.image && !described.text;
    document.body.append(this.#label);
    document.body.classList.add("carrying");
    getSelection()?.removeAllRanges();
    this.#carried = { load: described.load, clientX: at.clientX, clientY: at.clientY };
    this.#look();
  }

  #move(event: PointerEvent): void {
    const { clientX, clientY } = event;
    if (this.#carried) {
      this.#carried = { load: this.#carried.load, clientX, clientY };
      this.#scroll.follow(event, () => this.#look());
      this.#look();
    } else if (Math.hypot(clientX - this.press.clientX, clientY - this.press.clientY) > TOLERANCE) {
      if (this.#held === undefined) this.#start(event);
      else this.#leave();
    }
  }

  #drop(): void {
    if (this.#carried) {
      swallowClick();
      if (this.#isTaken) this.#place?.drop(this.#carried);
    }
    this.#end();
  }

  /** This is no carrying: the press is left to others. */
  #leave(): void {
    this.#stopFollowing();
    this.#end();
  }

  #end(): void {
    clearTimeout(this.#held);
    removeEventListener("touchmove", this.#holdPage);
    this.#scroll.stop();
    this.#place?.leave?.();
    this.#label.remove();
    document.body.classList.remove("carrying");
  }

  /** The page must not scroll under a finger that carries something. */
  #holdPage = (event: TouchEvent) => void (this.#carried && event.preventDefault());

  /** Finds the place under the pointer, and whether it takes what is carried. */
  #look(): void {
    if (!this.#carried) return;
    const { clientX, clientY } = this.#carried;
    const place = placeAt(document.elementFromPoint(clientX, clientY));
    if (place !== this.#place) this.#place?.leave?.();
    this.#place = place;
    this.#isTaken = place?.over(this.#carried) ?? false;
    this.#label.classList.toggle("refused", !this.#isTaken);
    this.#label.style.transform = `translate(${clientX}px, ${clientY}px)`;
  }
}

function placeAt(element: Element | null): DropPlace | undefined {
  for (let around = element; around; around = around.parentElement) {
    const place = places.get(around);
    if (place) return place;
  }
  return undefined;
}
