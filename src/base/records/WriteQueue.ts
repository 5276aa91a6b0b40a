import { RequestError } from "../http";
import { raise } from "../raise";
import type { Entity } from "./Entity";
import type { Storage } from "./Storage";

/**
 * The writes of one record run one after another, those of different records side by side.
 * However often a record changes while it is written, one more write sends its latest state.
 */
export class WriteQueue<R extends Entity> {
  readonly #running = new Map<R, Promise<void>>();
  readonly #waiting = new Map<R, Promise<void>>();

  constructor(readonly storage: Storage<R> | undefined) {}

  save(record: R): Promise<void> {
    const running = this.#running.get(record);
    if (!running) return this.#run(record, () => this.#write(record));
    const waiting = this.#waiting.get(record) ?? this.#after(running, record, () => this.#write(record));
    this.#waiting.set(record, waiting);
    return waiting;
  }

  erase(record: R): Promise<void> {
    const erase = async () => this.storage?.erase(record);
    const last = this.#waiting.get(record) ?? this.#running.get(record);
    return last ? this.#after(last, record, erase) : this.#run(record, erase);
  }

  async #write(record: R): Promise<void> {
    if (!this.storage) record.commit();
    else if (record.isNew) await this.storage.create(record);
    else await this.storage.update(record);
  }

  async #after(last: Promise<void>, record: R, work: () => Promise<void>): Promise<void> {
    await last.catch(() => undefined); // whoever asked for that write hears of its failure
    this.#waiting.delete(record);
    await this.#run(record, work);
  }

  #run(record: R, work: () => Promise<void>): Promise<void> {
    const running = work().finally(() => {
      if (this.#running.get(record) === running) this.#running.delete(record);
    });
    this.#running.set(record, running);
    return running;
  }
}

/** Reports a write that nobody waits for. The failure of a request has been reported already. */
export function reportFailure(error: unknown): void {
  if (error instanceof RequestError) return;
  const { message, stack } = error instanceof Error ? error : new Error(String(error));
  raise({ msg: message, stack });
}
