import { action, observable } from "mobx";
import type { Entity } from "../../base/records/Entity";

/** Points at one record by its id. When it moves on, only the two rows concerned are drawn again. */
export class RecordMark {
  // A map with one key, because a change of it notifies only the readers of that key.
  readonly #ids = observable.map<string, true>();

  @action
  set(id: string | undefined): void {
    if (id !== undefined && this.#ids.has(id)) return;
    this.#ids.clear();
    if (id !== undefined) this.#ids.set(id, true);
  }

  has(record: Entity): boolean {
    return this.#ids.has(record.getId() ?? "");
  }
}
