import { presentCause } from "../watch/causes.ts";

/**
 * Lets only so many pieces of work run at a time. Users take turns: whoever has ordered a thousand keeps the next one
 * waiting for a single one.
 */
export class FairTurns {
  /** What starts the work of those who wait, whoever is next first. */
  readonly #waiting = new Map<string, (() => void)[]>();
  /** How much runs for each. */
  readonly #running = new Map<string, number>();
  #free: number;

  constructor(
    mostAtOnce: number,
    readonly mostOfEach = mostAtOnce,
  ) {
    this.#free = mostAtOnce;
  }

  /**
   * Ends as the work does.
   * @param whose turn it takes: that of the user whose request has led here, unless told otherwise
   */
  async take<T>(work: () => Promise<T>, whose = presentCause()?.userId ?? ""): Promise<T> {
    const end = await this.begin(whose);
    try {
      return await work();
    } finally {
      end();
    }
  }

  /** Resolves when it is somebody's turn, with what is to be called once when that has ended. */
  async begin(whose: string): Promise<() => void> {
    await new Promise<void>((start) => {
      const others = this.#waiting.get(whose);
      if (others) others.push(start);
      else this.#waiting.set(whose, [start]);
      this.#startNext();
    });
    return () => {
      const others = this.#runningFor(whose) - 1;
      if (others) this.#running.set(whose, others);
      else this.#running.delete(whose);
      this.#free += 1;
      this.#startNext();
    };
  }

  /** Resolves when all who wait now have had their turns. */
  async settled(): Promise<void> {
    await Promise.all([...this.#waiting.keys()].map((whose) => this.take(async () => {}, whose)));
  }

  #startNext(): void {
    if (!this.#free) return;
    for (const [whose, starts] of this.#waiting) {
      if (this.#runningFor(whose) === this.mostOfEach) continue;
      const start = starts.shift();
      this.#waiting.delete(whose);
      if (starts.length) this.#waiting.set(whose, starts); // behind everybody else
      this.#running.set(whose, this.#runningFor(whose) + 1);
      this.#free -= 1;
      start?.();
      return;
    }
  }

  #runningFor(whose: string): number {
    return this.#running.get(whose) ?? 0;
  }
}
