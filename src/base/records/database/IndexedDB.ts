/*
 * Keeps values under text keys in the object stores of IndexedDB databases. Views are shared by
 * database and id and count their users, while all views of one database share one Database object
 * and so one connection. Reads and writes pass through one runner, which gets a transaction, lets
 * the caller make its requests and waits for both the answer and the transaction's end. Each get
 * needs one release, since the last release for a database closes its connection.
 */
import { raise } from "../../events/raise";
import { isBlank } from "../../values/isEmpty";
import { Database } from "./Database";

interface StoreName {
  /** The object store. */
  id: string;
  database?: string;
}

const NOT_SAVED = "Can't save item";

/**
 * Entries stay after the last release: only the connection is closed, and the next operation opens
 * it again.
 */
const databases = new Map<string, Database>();
const views = new Map<string, IndexedDB>();

/** Values by key in one object store of the device's database. */
export class IndexedDB {
  /**
   * Calls of get not yet matched by a release.
   */
  #users = 0;

  private constructor(
    readonly id: string,
    readonly database: string,
  ) {
    if (!globalThis.indexedDB) raise({ msg: "IndexedDB not supported." });
  }

  /** The view of an object store, shared by all who ask for it until each has released it. */
  static get(store: string | StoreName): IndexedDB {
    const { id, database = "vexo1" } = typeof store === "string" ? { id: store } : store;
    const name = nameOf(id, database);
    const view = views.get(name) ?? new IndexedDB(id, database);
    views.set(name, view);
    // Two calls of get make 2, so the first release leaves 1 and the view stays shared.
    view.#users += 1;
    return view;
  }

  release(): void {
    this.#users -= 1;
    if (this.#users > 0) return;
    views.delete(nameOf(this.id, this.database));
    // This view has left the table already, so only other views of the same database keep the
    // connection open.
    if ([...views.values()].every((view) => view.database !== this.database)) this.#opened.close();
  }

  getKeys(): Promise<string[]> {
    return this.#run("readonly", async (store) =>
      (await answerOf(store.getAllKeys(), "Can't list keys.")).map(String),
    );
  }

  getAll(): Promise<Record<string, unknown>> {
    return this.#run("readonly", async (store) => {
      // Both requests are made in one transaction before either is awaited. No write can come
      // between them, and both lists are in key order, so equal positions belong together.
      const [keys, values] = await Promise.all([
        answerOf(store.getAllKeys(), "Can't get items."),
        answerOf(store.getAll(), "Can't get items."),
      ]);
      return Object.fromEntries(keys.map((key, index) => [String(key), values[index]]));
    });
  }

  /**
   * A missing key gives null, and so does a stored 0 or false; hasKey tells these cases apart.
   */
  async getItem(key: unknown): Promise<unknown> {
    if (isBlank(key)) throw new Error("Can't get item without key");
    return this.#run(
      "readonly",
      async (store) => (await answerOf(store.get(String(key)), "Can't get item")) || null,
    );
  }

  async setItem(key: unknown, value: unknown): Promise<string> {
    if (isBlank(key)) throw new Error(`Can't save item without key: ${value}`);
    try {
      // After the commit this transaction takes no more requests, so anything else to be written
      // has to come before it.
      return await this.#run("readwrite", async (store) => {
        // WebKit never ends a transaction in which it refuses a file beside another request: the key is looked up later.
        const putting = store.put(value, String(key));
        store.transaction.commit(); // a page that is being left gets no more answers to wait for
        return String(await answerOf(putting, NOT_SAVED));
      });
    } catch (error) {
      // Only a refused put has a message that starts this way. Failures of opening, cloning or the
      // transaction's end go on as they are.
      const isRefused = error instanceof Error && error.message.startsWith(NOT_SAVED);
      // The lookup runs in a transaction of its own, as the failed one can't be used again. A key
      // that is there means an older value was to be replaced.
      if (!isRefused || !(await this.hasKey(key))) throw error;
      throw new Error(error.message.replace(NOT_SAVED, "Can't update item"), { cause: error.cause });
    }
  }

  async removeItem(key: unknown): Promise<void> {
    if (isBlank(key)) throw new Error("Can't delete item without key");
    await this.#run("readwrite", (store) => answerOf(store.delete(String(key)), "Can't delete item"));
  }

  /** Removes all entries, or the object store itself. */
  async clear(withStore = false): Promise<void> {
    // The next operation on this view creates the object store again, empty.
    if (withStore) await this.#opened.removeStore(this.id);
    else await this.#run("readwrite", (store) => answerOf(store.clear(), "Can't clear database."));
  }

  count(): Promise<number> {
    return this.#run("readonly", (store) => answerOf(store.count(), "Can't count items."));
  }

  /** The values of those keys that are present. */
  getRange(keys: readonly unknown[]): Promise<Record<string, unknown>> {
    // Each key is asked for once: ["b", "x", "b"] becomes ["b", "x"].
    const wanted = [...new Set(keys.map(String))].sort();
    return this.#run("readonly", async (store) => {
      const values = await Promise.all(
        wanted.map((key) => answerOf(store.get(key), "Can't read range of items")),
      );
      const found = wanted.map((key, index) => [key, values[index]]);
      // A missing key answers undefined and is left out, while a stored null stays.
      return Object.fromEntries(found.filter(([, value]) => value !== undefined));
    });
  }

  hasKey(key: unknown): Promise<boolean> {
    return this.#run(
      "readonly",
      async (store) => (await answerOf(store.count(String(key)), "Can't list keys.")) > 0,
    );
  }

  deleteDb(): Promise<void> {
    return this.#opened.delete();
  }

  /**
   * Looked up at each use, so that all views of a database take part in the same connection and
   * wait for the same changes of its stores.
   */
  get #opened(): Database {
    const database = databases.get(this.database) ?? new Database(this.database);
    databases.set(this.database, database);
    return database;
  }

  /** What was written is on the device when this ends: a full device shows only at the transaction's end. */
  async #run<T>(mode: IDBTransactionMode, work: (store: IDBObjectStore) => Promise<T>): Promise<T> {
    const transaction = await this.#opened.begin(this.id, mode);
    // The work must make its first request without waiting for anything else, since a transaction
    // without requests ends by itself. If the work fails, the caller hears of it at once, before
    // the transaction has ended.
    const [answer] = await Promise.all([work(transaction.objectStore(this.id)), endOf(transaction)]);
    return answer;
  }
}

/**
 * The database is part of the name, so equal ids in two databases get separate views.
 */
function nameOf(id: string, database: string): string {
  return `${database}/${id}`;
}

/**
 * The given text must stay at the start of the message: setItem recognises a refused put by it.
 */
function answerOf<T>(request: IDBRequest<T>, failure: string): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(new Error(`${failure} ${request.error}`, { cause: request.error }));
  });
}

/**
 * A failed request that nobody handles aborts its transaction, so listening for the abort covers
 * it. An abort without an error counts as an end; requests still open then report their own
 * failure.
 */
function endOf(transaction: IDBTransaction): Promise<void> {
  return new Promise((resolve, reject) => {
    transaction.oncomplete = () => resolve();
    transaction.onabort = () => {
      const { error } = transaction;
      if (error) reject(new Error(`Transaction Error. ${error}`, { cause: error }));
      else resolve();
    };
  });
}
