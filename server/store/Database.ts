import { AsyncLocalStorage } from "node:async_hooks";
import { setImmediate } from "node:timers/promises";
import Sqlite from "libsql";
import { Watch } from "../watch/Watch.ts";
import { CommitLog } from "./CommitLog.ts";
import { FairTurns } from "./FairTurns.ts";
import { Readers } from "./Readers.ts";
import { boundValues, Sql, type SqlValue, sql } from "./sql.ts";

const MOST_STATEMENTS_KEPT = 500;
/** Kilobytes of the file in memory. A large document that doesn't fit is written twice. */
const CACHE_SIZE = 32_768;
/** In milliseconds: so long the log grows before it is taken over into the database's file. */
const TIME_TO_GROW = 1000;
/** In pages of 4 kB. The rest of a log that is longer is taken over at once, while everybody waits: then it begins anew. */
const MOST_LOGGED = 16_384;
/** In milliseconds. After so much work, requests that have come meanwhile join those that wait for their turn. */
const LONGEST_UNHEARD = 5;

interface Transaction {
  hasWritten: boolean;
  /** Resolves when the disk has what was committed, and all that the work has seen. */
  stored?: Promise<void>;
  rest: (() => void)[];
  afterCommit: (() => unknown)[];
  afterRollback: (() => unknown)[];
}

/** The SQLite file. Transactions take turns, so none sees what another one has half done. */
export class Database {
  readonly readers: Readers;
  readonly watch = new Watch();
  readonly #log: CommitLog;
  readonly #sqlite: Sqlite.Database;
  readonly #statements = new Map<string, Sqlite.Statement<[SqlValue[]]>>();
  readonly #context = new AsyncLocalStorage<Transaction>();
  #running: Transaction | undefined;
  readonly #turns = new FairTurns(1);
  #lastHeard = 0;
  #growth: NodeJS.Timeout | undefined;

  constructor(path: string) {
    this.readers = new Readers(path);
    this.#log = new CommitLog(`${path}-wal`);
    this.#sqlite = new Sqlite(path);
    this.#sqlite.exec(
      `PRAGMA journal_mode = WAL; PRAGMA wal_autocheckpoint = ${MOST_LOGGED};
       PRAGMA synchronous = NORMAL; PRAGMA cache_size = -${CACHE_SIZE}`,
    );
  }

  /**
   * Resolves when all that the work wrote is on the disk; if it throws, nothing has changed. Everybody else waits while it
   * runs, so the work awaits nothing slow; the disk is waited for by nobody else. Within a transaction, it becomes part of
   * that one.
   *
   * Work that finds something done, or gone, confirms what somebody else has written, and waits for that. Where it only
   * answers a question, it `confirms` nothing.
   */
  async transaction<R>(work: () => R | Promise<R>, { confirms = true } = {}): Promise<R> {
    if (this.#own) return work();
    const transaction: Transaction = { hasWritten: false, rest: [], afterCommit: [], afterRollback: [] };
    const result = await this.#takeTurn(() => this.#run(transaction, work)).catch(async (error) => {
      if (confirms) await this.#log.synced;
      throw error;
    });
    const goOn = async () => {
      for (const rest of transaction.rest) {
        await setImmediate(); // or it would follow before anybody else is heard
        await attempt(() => this.transaction(rest));
      }
    };
    const isStored = confirms || transaction.hasWritten ? transaction.stored : undefined;
    await Promise.all([isStored, goOn()]);
    if (transaction.afterCommit.length) await this.#takeTurn(() => attemptAll(transaction.afterCommit));
    return result;
  }

  /**
   * Does the rest of the present transaction's work in one of its own: others get their turn between, and whoever waits for
   * the first one waits for both. Should the server die between, the work has to be found again.
   */
  goOn(rest: () => void): void {
    if (this.#own) this.#own.rest.push(rest);
    else rest();
  }

  /** Runs once the present transaction is on the disk, and never if it fails. Nobody waits for the action. */
  afterCommit(action: () => unknown): void {
    if (this.#own) this.#own.afterCommit.push(action);
    else void attempt(action);
  }

  /** Takes back what was done beside the database, should the present transaction fail. */
  afterRollback(action: () => unknown): void {
    this.#own?.afterRollback.push(action);
  }

  /** The first column of every row. */
  read<V extends SqlValue>(query: Sql): V[] {
    const rows = this.#prepared(query).all(boundValues(query)) as Record<string, V>[];
    return rows.map((row) => Object.values(row)[0]);
  }

  /** The first column of the first row. Far quicker than `read`, where there is one row. */
  first<V extends SqlValue>(query: Sql): V | undefined {
    const row = this.#prepared(query).get(boundValues(query)) as Record<string, V> | undefined;
    return row && Object.values(row)[0];
  }

  /** The `seq` of every row of a query, which may be many. */
  rows(query: Sql): number[] {
    return JSON.parse(this.first<string>(sql`SELECT json_group_array(seq) FROM (${query})`) ?? "[]");
  }

  write(change: Sql): void {
    const transaction = this.#own;
    if (!transaction) throw new Error("Outside a request, write within store.transaction().");
    if (this.#log.failure) throw this.#log.failure;
    if (!transaction.hasWritten) this.#sqlite.exec("BEGIN IMMEDIATE");
    // After a full disk SQLite ends the transaction by itself; what follows must not be stored alone.
    else if (!this.#sqlite.inTransaction) throw new Error("The transaction has failed.");
    transaction.hasWritten = true;
    try {
      this.#prepared(change).run(boundValues(change));
    } catch (error) {
      this.#statements.delete(change.text);
      throw error;
    }
  }

  /** For threads that only read: what the work sees belongs together, whatever the server writes meanwhile. */
  readAtOnce<R>(work: () => R): R {
    this.#sqlite.exec("BEGIN");
    try {
      return work();
    } finally {
      this.#sqlite.exec("COMMIT");
    }
  }

  /** A number that the file carries for whoever opens it; 0 in a new one. */
  get format(): number {
    return this.first(sql`PRAGMA user_version`) ?? 0;
  }

  set format(format: number) {
    this.#sqlite.exec(`PRAGMA user_version = ${format}`);
  }

  /** Creates tables and indexes. */
  define(...definitions: Sql[]): void {
    for (const { text } of definitions) this.#sqlite.exec(text);
  }

  /** Closes the file when those who are waiting have had their turn. */
  async close(): Promise<void> {
    if (!this.#sqlite.open) return;
    await this.#turns.settled();
    await this.transaction(() => this.#close(), { confirms: false });
    this.#context.disable();
  }

  /** A timer that was set in a transaction still carries it when it has long ended. */
  get #own(): Transaction | undefined {
    return this.#context.getStore() === this.#running ? this.#running : undefined;
  }

  /** Resolves as the work does. Before the next turn, those are heard who have come meanwhile. */
  #takeTurn<R>(work: () => R | Promise<R>): Promise<R> {
    return new Promise((resolve) => {
      void this.#turns.take(async () => {
        const result = (async () => work())();
        resolve(result);
        await result.catch(() => undefined);
        await this.#hearOthers();
      });
    });
  }

  async #hearOthers(): Promise<void> {
    if (performance.now() - this.#lastHeard < LONGEST_UNHEARD) return;
    await setImmediate();
    this.#lastHeard = performance.now();
  }

  async #run<R>(transaction: Transaction, work: () => R | Promise<R>): Promise<R> {
    if (!this.#sqlite.open) throw new Error("The server has stopped.");
    this.#running = transaction;
    const endTurn = this.watch.beginTurn();
    let isDone = false;
    try {
      const result = await this.#context.run(transaction, work);
      transaction.stored = transaction.hasWritten ? this.#commit() : this.#log.synced;
      isDone = true;
      return result;
    } finally {
      this.#running = undefined;
      if (transaction.hasWritten && this.#sqlite.inTransaction) this.#sqlite.exec("ROLLBACK");
      if (!isDone) attemptAll(transaction.afterRollback);
      endTurn();
    }
  }

  #commit(): Promise<void> {
    this.#sqlite.exec("COMMIT");
    this.#growth ??= setTimeout(() => attempt(() => this.#takeOverLog()), TIME_TO_GROW).unref();
    return this.#log.sync();
  }

  /** Brings what was committed into the database's file, in a thread beside the server. */
  async #takeOverLog(): Promise<void> {
    try {
      await this.#log.synced;
      await this.readers.takeOverLog();
    } finally {
      this.#growth = undefined;
    }
  }

  async #close(): Promise<void> {
    clearTimeout(this.#growth);
    await this.#log.close();
    await this.readers.close();
    if (this.#log.failure) return; // the next start takes from the log what is whole
    try {
      this.#sqlite.exec("PRAGMA wal_checkpoint(TRUNCATE)");
    } catch (error) {
      // On a full disk, what was written stays in the log, where the next start finds it.
      if (!/^SQLITE_(FULL|IOERR)/.test(Object(error).code)) throw error;
    }
    this.#statements.clear();
    this.#sqlite.close();
  }

  #prepared({ text }: Sql): Sqlite.Statement<[SqlValue[]]> {
    if (!this.#sqlite.open) throw new Error("The server has stopped.");
    if (this.#statements.size > MOST_STATEMENTS_KEPT) this.#statements.clear();
    const statement = this.#statements.get(text) ?? this.#sqlite.prepare<[SqlValue[]]>(text);
    this.#statements.set(text, statement);
    return statement;
  }
}

/** The name of a table or an index, as SQL. */
export function named(name: string): Sql {
  return new Sql(`"${name}"`);
}

function attemptAll(actions: readonly (() => unknown)[]): void {
  for (const action of actions) void attempt(action);
}

async function attempt(action: () => unknown): Promise<void> {
  try {
    await action();
  } catch (error) {
    console.error("What was to follow a transaction failed:", error);
  }
}
