import { clock } from "../../base/dates/clock";

/** Calls back once everything that it has handed out has been called, and its creator is done. @public */
export class AsyncBatch {
  /** To be called by the creator, after the last `add`. */
  readonly syncRun: () => void;
  readonly #open = new Set<symbol>();

  constructor(readonly callback: () => void) {
    this.syncRun = this.add();
  }

  /** Answers a function that does the work and ends this part of the batch. */
  add<Arguments extends unknown[], Result>(
    work?: (...args: Arguments) => Result,
  ): (...args: Arguments) => Result | undefined {
    const ticket = Symbol();
    this.#open.add(ticket);
    return (...args) => {
      const result = work?.(...args);
      if (this.#open.delete(ticket) && !this.#open.size) clock.setTimeout(this.callback, 1);
      return result;
    };
  }
}
