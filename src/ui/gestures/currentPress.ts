import { clock } from "../../base/dates/clock";

/**
 * The press that is going on, from `mousedown` to `click`; for a finger the browser sends both once it is up again.
 *
 * Leaving a field or cell can bring, hide or move others. The browser says what was clicked only at the end of the press,
 * by what lies under the pointer then: until that is settled, nothing may move.
 */
class CurrentPress {
  #waiting: (() => void)[] | undefined;

  constructor(page: Document | undefined = globalThis.document) {
    const options = { capture: true };
    page?.addEventListener("mousedown", () => this.#begin(), options);
    // After a press on a scroll bar, the page may hear of nothing but the next key.
    for (const name of ["click", "contextmenu", "dragend", "keydown"] as const)
      page?.addEventListener(name, () => this.end(), options);
    // Not every press is a click. One would come at once.
    page?.addEventListener("mouseup", () => clock.setTimeout(() => this.end(), 0), options);
  }

  /** Does what follows from leaving something: before the click that has left it is handled, or now if nothing is pressed. */
  after(work: () => void): void {
    if (this.#waiting) this.#waiting.push(work);
    else work();
  }

  /** It is known what the press is for. */
  end(): void {
    const waiting = this.#waiting;
    this.#waiting = undefined;
    for (const work of waiting ?? []) work();
  }

  #begin(): void {
    this.end();
    this.#waiting = [];
  }
}

export const currentPress = new CurrentPress();
