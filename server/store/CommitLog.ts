import { type FileHandle, open } from "node:fs/promises";

/**
 * The file that transactions are written to. The disk takes them while the server goes on, several at once where they come
 * quickly.
 */
export class CommitLog {
  /** The disk has refused what was written. It may later pretend to have it, so nothing more is to be written. */
  failure?: Error;
  #file: Promise<FileHandle> | undefined;
  #running: Promise<void> = Promise.resolve();
  /** The next turn of the disk, which takes all that is written before it begins. */
  #next: Promise<void> | undefined;

  constructor(readonly path: string) {}

  /** Resolves when the disk has everything that was to be synced so far. */
  get synced(): Promise<void> {
    return this.#next ?? this.#running;
  }

  /** Resolves when everything that has been written so far is on the disk. */
  sync(): Promise<void> {
    this.#next ??= this.#running.then(() => {
      this.#running = this.#takeTurn();
      this.#next = undefined;
      return this.#running;
    });
    return this.#next;
  }

  /** Waits for the disk first. */
  async close(): Promise<void> {
    await this.synced.catch(() => undefined); // whoever has written knows
    await (await this.#file?.catch(() => undefined))?.close();
  }

  async #takeTurn(): Promise<void> {
    try {
      this.#file ??= open(this.path, "r+");
      await (await this.#file).datasync();
    } catch (cause) {
      this.failure = new Error("The disk has refused a change. Start Vexo again when it is mended.", {
        cause,
      });
      throw this.failure;
    }
  }
}
