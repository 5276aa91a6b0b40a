import { clock, type Timer } from "./clock";

/** One call that waits for its time. Starting another takes its place, as a pause in typing needs it. */
export class Delay {
  #timer: Timer | undefined;

  get isPending(): boolean {
    return this.#timer !== undefined;
  }

  start(callback: () => void, milliseconds: number): void {
    this.cancel();
    this.#timer = clock.setTimeout(() => {
      this.#timer = undefined;
      callback();
    }, milliseconds);
  }

  cancel(): void {
    clock.clearTimeout(this.#timer);
    this.#timer = undefined;
  }
}
