import { on } from "node:events";
import { Worker } from "node:worker_threads";
import { Refusal } from "../base/Refusal.ts";
import { type Sql, type SqlValue, sql } from "./sql.ts";

const MOST_SLOW_THREADS = 3;
/** In milliseconds. */
const USUAL_TIME = 120_000;

/** Threads that read the database while the server goes on answering. They see what has been committed. */
export class Readers {
  readonly #quick: Reader;
  readonly #slow: Reader[];
  readonly #keeper: Reader;

  constructor(path: string) {
    this.#quick = new Reader(path);
    this.#slow = Array.from({ length: MOST_SLOW_THREADS }, () => new Reader(path));
    this.#keeper = new Reader(path);
  }

  /** The one value that a query gives. Quick queries never wait for slow ones. */
  read<V extends SqlValue>({ text, values }: Sql, isSlow: boolean): Promise<V> {
    return (isSlow ? this.#leastBusy : this.#quick).ask<V>({ text, values });
  }

  /** What a module's `answer` returns for the input, which has to be plain data. Refuses what takes longer. */
  run<Answer>(module: URL, input: unknown, mostTime?: number): Promise<Answer> {
    return this.#leastBusy.ask<Answer>({ module: module.href, input }, mostTime);
  }

  /** Brings what was committed into the database's file. No question waits for it, and it for none. */
  async takeOverLog(): Promise<void> {
    await this.#keeper.ask(sql`PRAGMA wal_checkpoint`);
  }

  async close(): Promise<void> {
    await Promise.all([this.#quick, ...this.#slow, this.#keeper].map((reader) => reader.close()));
  }

  /** The first of several, so that no more threads start than are needed. */
  get #leastBusy(): Reader {
    return this.#slow.reduce((best, reader) => (reader.waiting < best.waiting ? reader : best));
  }
}

/** One thread, which answers one question after another. */
class Reader {
  waiting = 0;
  #thread: Worker | undefined;
  #lastTurn: Promise<unknown> = Promise.resolve();

  constructor(readonly path: string) {}

  ask<Answer>(question: object, mostTime = USUAL_TIME): Promise<Answer> {
    this.waiting += 1;
    const turn = this.#lastTurn.then(() => this.#answer<Answer>(question, mostTime));
    this.#lastTurn = turn
      .catch(async () => {
        await this.#thread?.terminate();
        this.#thread = undefined;
      })
      .finally(() => {
        this.waiting -= 1;
      });
    return turn;
  }

  async close(): Promise<void> {
    await this.#lastTurn;
    await this.#thread?.terminate();
  }

  async #answer<Answer>(question: object, mostTime: number): Promise<Answer> {
    this.#thread ??= new Worker(new URL("./readerThread.mjs", import.meta.url), {
      workerData: this.path,
      execArgv: [],
    });
    const late = new AbortController();
    const messages = on(this.#thread, "message", late);
    let timer = setTimeout(() => late.abort(), USUAL_TIME);
    try {
      this.#thread.postMessage(question);
      await messages.next(); // it has loaded what it needs, and begins
      clearTimeout(timer);
      timer = setTimeout(() => late.abort(), mostTime);
      const { value } = await messages.next();
      return value[0];
    } catch (error) {
      throw late.signal.aborted ? new Refusal(413, "This takes too long. Ask for less.") : error;
    } finally {
      clearTimeout(timer);
      void messages.return?.();
    }
  }
}
