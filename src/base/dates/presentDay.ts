import { createAtom } from "mobx";
import { clock } from "./clock";
import { Delay } from "./Delay";
import { isSameDay } from "./dates";

/** In milliseconds. A timer that waits for midnight would be late on a device that has slept. */
const LOOK_INTERVAL = 5000;

class PresentDay {
  readonly #changes = createAtom(
    "present day",
    () => this.#lookSoon(),
    () => this.#nextLook.cancel(),
  );
  readonly #nextLook = new Delay();

  get(): Date {
    this.#changes.reportObserved();
    return new Date(clock.now());
  }

  #lookSoon(): void {
    const seen = new Date(clock.now());
    this.#nextLook.start(() => {
      if (!isSameDay(seen, new Date(clock.now()))) this.#changes.reportChanged();
      this.#lookSoon();
    }, LOOK_INTERVAL);
  }
}

const day = new PresentDay();

/** A moment of today. Whatever is drawn or derived from it follows when the day is over. */
export function presentDay(): Date {
  return day.get();
}
