/** Lets only so many pieces of work run at a time. The others wait, and start in the order in which they came. */
export class Turns {
  #free: number;
  readonly #waiting: (() => void)[] = [];

  constructor(mostAtOnce: number) {
    this.#free = mostAtOnce;
  }

  /** Ends as the work does. It starts at once when a turn is free. */
  async take<T>(work: () => Promise<T>): Promise<T> {
    if (this.#free) this.#free -= 1;
    else await new Promise<void>((start) => this.#waiting.push(start));
    try {
      return await work();
    } finally {
      const startNext = this.#waiting.shift();
      if (startNext) startNext();
      else this.#free += 1;
    }
  }
}
