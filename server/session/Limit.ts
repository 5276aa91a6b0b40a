import { clock } from "../../src/base/dates/clock.ts";

const MINUTE = 60_000;

/** Counts what may happen to a subject only so often, within a time that begins with the first. */
export class Limit {
  /** In the order in which they end. */
  readonly #counts = new Map<string, { count: number; end: number }>();

  constructor(
    readonly most: number,
    readonly minutes: number,
  ) {}

  count(subject: string, times = 1): void {
    this.#dropEnded();
    const { count, end } = this.#counts.get(subject) ?? {
      count: 0,
      end: clock.now() + this.minutes * MINUTE,
    };
    this.#counts.set(subject, { count: count + times, end });
  }

  /** How long it must not happen any more; 0 when it may. */
  minutesLeft(subject: string): number {
    this.#dropEnded();
    const { count, end } = this.#counts.get(subject) ?? { count: 0, end: 0 };
    return count < this.most ? 0 : Math.ceil((end - clock.now()) / MINUTE);
  }

  #dropEnded(): void {
    for (const [subject, { end }] of this.#counts) {
      if (end > clock.now()) return;
      this.#counts.delete(subject);
    }
  }
}
