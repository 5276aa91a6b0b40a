import type { Entity } from "./Entity";

/** Finds records by id, also after an id has changed. Of several with one id, the first is found. */
export class RecordIndex<R extends Entity> {
  readonly #byId = new Map<string, R>();
  readonly #ids = new Map<R, string>();

  constructor(records: readonly R[]) {
    for (const record of records) this.put(record);
  }

  find(id: string): R | undefined {
    return this.#byId.get(id);
  }

  /** Notes a record's present id. Returns another record that has the same. */
  put(record: R): R | undefined {
    const id = record.getId();
    if (this.#ids.get(record) !== id) {
      this.delete(record);
      if (id !== undefined) this.#ids.set(record, id);
    }
    if (id === undefined) return undefined;
    const first = this.#byId.get(id);
    if (!first) this.#byId.set(id, record);
    return first === record ? undefined : first;
  }

  delete(record: R): void {
    const id = this.#ids.get(record);
    if (id === undefined) return;
    this.#ids.delete(record);
    if (this.#byId.get(id) === record) this.#byId.delete(id);
  }
}
