import { type FileHandle, open } from "node:fs/promises";

/**
 * The file that transactions are written to. The disk takes them while the server goes on, several at once where they come
 * quickly.
 */
export class CommitLog {
  #file: Promise<FileHandle> | undefined;
  #running: Promise<void> = Promise.resolve();
  /** The next turn of the disk, which takes all that is written before it begins. */
  #next: Promise<void> | undefined;

  constructor(readonly path: string) {}

  /**
   * Resolves when everything that has been written so far is on the disk. What the disk has refused once, it may later
   * pretend to have: after a failure, all that follow fail, too.
   */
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
    await (this.#next ?? this.#running).catch(() => undefined); // whoever has written knows
    await (await this.#file)?.close();
  }

  async #takeTurn(): Promise<void> {
    this.#file ??= open(this.path, "r+");
    await (await this.#file).datasync();
  }
}
