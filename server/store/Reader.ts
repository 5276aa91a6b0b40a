import { once } from "node:events";
import { Worker } from "node:worker_threads";
import type { Sql, SqlValue } from "./sql.ts";

/** Runs long queries one after another in a thread of their own, so that the server goes on answering. */
export class Reader {
  #thread: Worker | undefined;
  #lastTurn: Promise<unknown> = Promise.resolve();

  constructor(readonly path: string) {}

  /** The one value that a query gives. It sees what has been committed. */
  read<V extends SqlValue>(query: Sql): Promise<V> {
    const turn = this.#lastTurn.then(() => this.#ask<V>(query));
    this.#lastTurn = turn.catch(() => {
      this.#thread = undefined; // an error has ended it
    });
    return turn;
  }

  async close(): Promise<void> {
    await this.#lastTurn;
    await this.#thread?.terminate();
  }

  async #ask<V>({ text, values }: Sql): Promise<V> {
    this.#thread ??= new Worker(new URL("./readerThread.mjs", import.meta.url), {
      workerData: this.path,
      execArgv: [],
    });
    this.#thread.postMessage({ text, values });
    const [value] = await once(this.#thread, "message");
    return value;
  }
}
