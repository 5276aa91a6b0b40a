import { clock } from "../../base/dates/clock";
import { Delay } from "../../base/dates/Delay";
import { RequestError } from "../../base/transfer/http";

/**
 * Hears "+" for each transfer asked for and "-" for each that has ended; false cancels what waits. In between, numbers say how much
 * more of it has moved, or less where it begins anew: they add up to 0 before the "-".
 */
export type ReportProgress = (report: "+" | "-" | number) => unknown;

/** Hears how much of a transfer has moved so far, from 0 to 1. */
type Moved = (share: number) => void;

interface Transfer {
  run(calledOff: AbortSignal, moved: Moved): Promise<void>;
  fail(reason?: unknown): void;
  /** Shows a window in which the transfer can be cancelled. */
  progress?: ReportProgress;
}

const MAX_CONNECTION_LIMIT = 4;
const RESET_TIMEOUT = 120_000;
/** In milliseconds: how long a lost line is waited for, and how often it is tried meanwhile. */
const PATIENCE = 30_000;
const PAUSE = 1000;

/**
 * Runs the transfers of documents and files, at most four at a time. One that finds no connection is tried
 * again after all others, and for two minutes one transfer less runs at a time. Only one that can be cancelled waits for a
 * lost line to come back.
 */
export class TransferQueue {
  connectionLimit = MAX_CONNECTION_LIMIT;
  #connections = 0;
  /** When the line was lost that transfers wait for. */
  #lostAt: number | undefined;
  readonly #pause = new Delay();
  #calledOff = new AbortController();
  readonly #waiting: Transfer[] = [];

  /** How many transfers wait for their turn. */
  get length(): number {
    return this.#waiting.length;
  }

  /**
   * Ends as the transfer does, or fails without a reason when it is cancelled. Each `run` sends a new request. What may
   * be broken off halfway listens to the signal.
   */
  push<T>(run: (calledOff: AbortSignal, moved: Moved) => Promise<T>, progress?: ReportProgress): Promise<T> {
    if (progress?.("+") === false) {
      progress("-");
      return Promise.reject();
    }
    if (!this.#connections && !this.length) this.#lostAt = undefined;
    return new Promise((resolve, fail) => {
      this.#waiting.push({ run: async (...given) => resolve(await run(...given)), fail, progress });
      this.#startWaiting();
    });
  }

  /** Drops the transfers that wait. Those under way go on, but for those that listen to their signal. */
  cancel(): void {
    this.#calledOff.abort();
    this.#calledOff = new AbortController();
    this.#pause.cancel();
    for (const transfer of this.#waiting.splice(0)) transfer.fail();
  }

  #startWaiting(): void {
    while (this.#connections < this.connectionLimit) {
      const next = this.#waiting.findIndex(({ progress }) => !progress || !this.#pause.isPending);
      if (next < 0) return;
      void this.#start(this.#waiting.splice(next, 1)[0]);
    }
  }

  async #start(transfer: Transfer): Promise<void> {
    this.#connections += 1;
    const { signal } = this.#calledOff;
    let reported = 0;
    const moved = (share: number) => {
      if (share !== reported) transfer.progress?.(share - reported);
      reported = share;
    };
    let isRepeated = false;
    try {
      await transfer.run(signal, moved);
      this.#lostAt = undefined;
    } catch (error) {
      if (signal.aborted && isOffline(error)) transfer.fail();
      else if (isOffline(error) && this.#mayTryAgain(transfer)) isRepeated = true;
      else transfer.fail(error);
    }
    try {
      moved(0);
      if (isRepeated) this.#tryAgainLater(transfer);
      else if (transfer.progress?.("-") === false) this.cancel();
    } finally {
      this.#connections -= 1;
      this.#startWaiting();
    }
  }

  #mayTryAgain({ progress }: Transfer): boolean {
    if (!progress) return this.connectionLimit > 1;
    this.#lostAt ??= clock.now();
    return clock.now() - this.#lostAt < PATIENCE;
  }

  #tryAgainLater(transfer: Transfer): void {
    this.#waiting.push(transfer);
    if (transfer.progress) this.#pause.start(() => this.#startWaiting(), PAUSE);
    if (this.connectionLimit === 1) return;
    this.connectionLimit -= 1;
    clock.setTimeout(() => {
      this.connectionLimit += 1;
      this.#startWaiting();
    }, RESET_TIMEOUT);
  }
}

/** The transfer queue. */
export const Queue = new TransferQueue();

/** Whether a request has failed because there is no line. */
export function isOffline(error: unknown): boolean {
  return error instanceof RequestError && error.status === 0;
}
