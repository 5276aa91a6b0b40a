import { clock } from "../../dates/clock";

type Change = (database: IDBDatabase) => void;

/** How long another window may keep its connection open before an operation gives up. */
const PATIENCE = 10_000;

/** One database of the device. The views of its object stores share its connection, which opens when needed. */
export class Database {
  #connection: IDBDatabase | undefined;
  /** An opening or a change of the object stores. At most one runs at a time. */
  #changing: Promise<unknown> | undefined;

  constructor(readonly name: string) {}

  /** Starts a transaction. The database gets the object store first if it lacks it. */
  async begin(store: string, mode: IDBTransactionMode): Promise<IDBTransaction> {
    while (!this.#connection?.objectStoreNames.contains(store)) {
      if (this.#changing)
        await this.#changing.catch(() => undefined); // its caller gets the failure
      else await this.#alone(() => this.#openWith(store));
    }
    return this.#connection.transaction(store, mode);
  }

  async removeStore(store: string): Promise<void> {
    await this.#alone(async () => {
      const present = await connect(this.name);
      present.close();
      const changed = await connect(this.name, present.version + 1, (database) => {
        if (database.objectStoreNames.contains(store)) database.deleteObjectStore(store);
      });
      changed.close();
    });
  }

  async delete(): Promise<void> {
    await this.#alone(() => answerOf(indexedDB.deleteDatabase(this.name)));
  }

  /** Transactions that have begun still end. */
  close(): void {
    this.#connection?.close();
    this.#connection = undefined;
  }

  async #alone(change: () => Promise<unknown>): Promise<void> {
    while (this.#changing) await this.#changing.catch(() => undefined);
    this.close();
    this.#changing = change();
    try {
      await this.#changing;
    } finally {
      this.#changing = undefined;
    }
  }

  async #openWith(store: string, version?: number): Promise<void> {
    const connection = await connect(this.name, version, (database) => {
      if (!database.objectStoreNames.contains(store)) database.createObjectStore(store);
    });
    if (connection.objectStoreNames.contains(store)) return this.#use(connection);
    connection.close();
    await this.#openWith(store, connection.version + 1);
  }

  /** Another window that changes the object stores waits until this one lets go. */
  #use(connection: IDBDatabase): void {
    const letGo = () => {
      connection.close();
      if (this.#connection === connection) this.#connection = undefined;
    };
    connection.onversionchange = letGo;
    connection.onclose = letGo;
    this.#connection = connection;
  }
}

async function connect(name: string, version?: number, change?: Change): Promise<IDBDatabase> {
  const request = indexedDB.open(name, version);
  request.onupgradeneeded = () => change?.(request.result);
  try {
    return await answerOf(request);
  } catch (error) {
    // Another window was faster: its version holds.
    if (request.error?.name === "VersionError") return connect(name, undefined, change);
    throw error;
  }
}

function answerOf<T>(request: IDBOpenDBRequest & IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    let isLate = false;
    request.onsuccess = () => {
      if (isLate) (request.result as IDBDatabase | undefined)?.close();
      resolve(request.result);
    };
    request.onerror = () =>
      reject(new Error(`Error loading database: ${request.error}`, { cause: request.error }));
    request.onblocked = () =>
      clock.setTimeout(() => {
        isLate = request.readyState === "pending";
        reject(new Error("Database is blocked: another window keeps it open."));
      }, PATIENCE);
  });
}
