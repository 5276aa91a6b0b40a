import { mayHaveArrived } from "../transfer/http";
import type { Entity } from "./Entity";
import type { Storage } from "./Storage";

/**
 * The writes of one record run one after another, those of different records side by side.
 * However often a record changes while it is written, one more write sends its latest state.
 */
export class WriteQueue<R extends Entity> {
  /** What was last asked for each record, until it is done. */
  readonly #last = new Map<R, Promise<void>>();
  /** Saves that have yet to begin. */
  readonly #waiting = new Map<R, Promise<void>>();
  /** New records that the storage may have, although no answer says so. */
  readonly #perhapsCreated = new WeakSet<R>();

  constructor(readonly storage: Storage<R> | undefined) {}

  isBusyWith(record: R): boolean {
    return this.#last.has(record);
  }

  get busyRecords(): R[] {
    return [...this.#last.keys()];
  }

  /** Resolves when the writes that are under way have ended, well or not. */
  async ended(): Promise<void> {
    await Promise.allSettled(this.#last.values());
  }

  save(record: R): Promise<void> {
    const waiting = this.#waiting.get(record);
    if (waiting) return waiting;
    const mustWait = this.isBusyWith(record);
    const saving = this.#inTurn(record, () => {
      this.#waiting.delete(record);
      return this.#write(record);
    });
    if (mustWait) this.#waiting.set(record, saving);
    return saving;
  }

  /**
   * A record that the storage never got needs no deletion; one on its way there is deleted when it has arrived. Where the
   * answer was lost, creating it again tells what to delete: that makes nothing twice.
   */
  erase(record: R): Promise<void> {
    this.#waiting.delete(record); // whatever is saved from now on comes after the deletion
    return this.#inTurn(record, async () => {
      if (record.isNew && !this.#perhapsCreated.has(record)) return;
      if (record.isNew) await this.#create(record);
      await this.storage?.erase(record);
      record.markErased();
    });
  }

  async #write(record: R): Promise<void> {
    if (!this.storage) record.commit();
    else if (record.isNew) await this.#create(record);
    else await this.storage.update(record);
  }

  async #create(record: R): Promise<void> {
    try {
      await this.storage?.create(record);
    } catch (error) {
      if (mayHaveArrived(error)) this.#perhapsCreated.add(record);
      throw error;
    }
  }

  #inTurn(record: R, work: () => Promise<void>): Promise<void> {
    const last = this.#last.get(record);
    const running = last ? last.then(work, work) : work(); // whoever asked for the last one gets its failure
    const end = () => {
      if (this.#last.get(record) === running) this.#last.delete(record);
    };
    this.#last.set(record, running);
    running.then(end, end);
    return running;
  }
}
