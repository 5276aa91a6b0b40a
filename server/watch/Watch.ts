import { getHeapStatistics } from "node:v8";
import { Worker } from "node:worker_threads";
import { type Cause, presentCause } from "./causes.ts";

/** In milliseconds. */
const PULSE = 250;
const MOST_BYTES = 4096;
/** In place of a note's length: the server works for nobody, and would go on with the same at its next start. */
const OWN_WORK = -1;

/**
 * Ends the server when one request holds up everybody: the next start refuses that request (`HoldUps`). What was confirmed
 * is on the disk. A thread watches, so it sees that even when this one is stuck.
 */
export class Watch {
  readonly #memory = new SharedArrayBuffer(MOST_BYTES);
  /** A count that moves on as long as others get their turns, and the length of the note. */
  readonly #state = new Int32Array(this.#memory, 0, 2);
  readonly #note = Buffer.from(this.#memory, this.#state.byteLength);
  /** Nothing between turns. One without a cause is the server's own. */
  #present: { cause?: Cause } | undefined;

  /** @param record the file that is to name the request */
  start(record: string): void {
    setInterval(() => {
      this.#state[0] += 1;
    }, PULSE).unref();
    new Worker(new URL("./watchThread.mjs", import.meta.url), {
      workerData: {
        memory: this.#memory,
        record,
        pulse: PULSE,
        mostMemory: getHeapStatistics().heap_size_limit / 2,
      },
      execArgv: [],
    }).unref();
  }

  /** Notes whose turn it is, that of the present request, until what this returns is called. Turns lie within one another. */
  beginTurn(): () => void {
    const before = this.#present;
    this.#state[0] += 1;
    this.#write({ cause: presentCause() });
    return () => this.#write(before);
  }

  #write(turn: { cause?: Cause } | undefined): void {
    this.#present = turn;
    if (turn?.cause) this.#state[1] = this.#note.write(JSON.stringify(turn.cause));
    else this.#state[1] = turn ? OWN_WORK : 0;
  }
}
