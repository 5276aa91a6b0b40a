/** Time as the application sees it. Tests set their own. */
export interface Clock {
  now(): number;
  setTimeout(callback: () => void, milliseconds: number): Timer;
  clearTimeout(timer: Timer | undefined): void;
}
export type Timer = number;

const systemClock: Clock = {
  now: () => Date.now(),
  setTimeout: (callback, milliseconds) => Number(globalThis.setTimeout(callback, milliseconds)),
  clearTimeout: (timer) => globalThis.clearTimeout(timer),
};

let current: Clock = systemClock;

export const clock: Clock = {
  now: () => current.now(),
  setTimeout: (callback, milliseconds) => current.setTimeout(callback, milliseconds),
  clearTimeout: (timer) => current.clearTimeout(timer),
};

/** Replaces the clock; without one, the system's own comes back. */
export function setClock(next: Clock = systemClock): void {
  current = next;
}

/** Resolves after the given time. */
export function wait(milliseconds: number): Promise<void> {
  return new Promise((resolve) => clock.setTimeout(resolve, milliseconds));
}

/** A clock that stands still until it is told to go on. */
export class ManualClock implements Clock {
  #now: number;
  #lastTimer = 0;
  readonly #due = new Map<Timer, { at: number; callback: () => void }>();

  constructor(start = Date.UTC(2026, 0, 1)) {
    this.#now = start;
  }

  now(): number {
    return this.#now;
  }

  setTimeout(callback: () => void, milliseconds: number): Timer {
    this.#lastTimer += 1;
    this.#due.set(this.#lastTimer, { at: this.#now + milliseconds, callback });
    return this.#lastTimer;
  }

  clearTimeout(timer: Timer | undefined): void {
    if (timer !== undefined) this.#due.delete(timer);
  }

  /** Lets time pass. Each timer runs at its own moment, and what it awaits gets its turn. */
  async advance(milliseconds: number): Promise<void> {
    const end = this.#now + milliseconds;
    await settle();
    for (let next = this.#next(end); next; next = this.#next(end)) {
      this.#now = Math.max(this.#now, next.at);
      this.#due.delete(next.timer);
      next.callback();
      await settle();
    }
    this.#now = end;
  }

  #next(end: number): { timer: Timer; at: number; callback: () => void } | undefined {
    let first: { timer: Timer; at: number; callback: () => void } | undefined;
    for (const [timer, due] of this.#due)
      if (due.at <= end && (!first || due.at < first.at)) first = { timer, ...due };
    return first;
  }
}

/** Lets settled promises run their continuations, however long the chain: a message arrives only after them. */
async function settle(): Promise<void> {
  const { port1, port2 } = new MessageChannel();
  await new Promise((resolve) => {
    port1.onmessage = resolve;
    port2.postMessage(undefined);
  });
  port1.close();
}
