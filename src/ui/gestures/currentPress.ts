/**
 * The press that is going on, from `mousedown` to `mouseup`; for a finger the browser sends both once it is up again.
 *
 * Leaving a field or cell can bring, hide or move others. The browser finds what was clicked by what lies under the pointer
 * at the press and at the release: until then, nothing may move. What follows from leaving is done and drawn before the
 * click: a button sees what was typed, and a box that is ticked isn't drawn anew meanwhile, which would take its tick away.
 */
class CurrentPress {
  #waiting: (() => void)[] | undefined;

  constructor(page: Document | undefined = globalThis.document) {
    const options = { capture: true };
    page?.addEventListener("mousedown", () => this.#begin(), options);
    // After a press on a scroll bar, the page may hear of nothing but the next key.
    for (const name of ["mouseup", "contextmenu", "dragend", "keydown"] as const)
      page?.addEventListener(name, () => this.end(), options);
  }

  /** Does what follows from leaving something: at the end of the press that has left it, or now if nothing is pressed. */
  after(work: () => void): void {
    if (this.#waiting) this.#waiting.push(work);
    else work();
  }

  /** It is settled what the press is for. */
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
