import { createAtom, type IAtom } from "mobx";

/**
 * Records by key, replaced as a whole. Unlike an observable map, it keeps nothing observable for an entry, only for
 * the keys that drawn rows read: ticking 10,000 rows costs no more than a plain map does.
 */
export class SelectedRecords<R> {
  #records: ReadonlyMap<string, R> = new Map();
  readonly #whole = createAtom("selection");
  readonly #asked = new Map<string, IAtom>();

  /** Its readers are notified of every change. */
  get all(): ReadonlyMap<string, R> {
    this.#whole.reportObserved();
    return this.#records;
  }

  /** Its readers are notified of changes to this key only. */
  has(key: string): boolean {
    const atom = this.#asked.get(key) ?? createAtom("selected", undefined, () => this.#asked.delete(key));
    if (atom.reportObserved()) this.#asked.set(key, atom);
    return this.#records.has(key);
  }

  replace(records: ReadonlyMap<string, R>): void {
    const before = this.#records;
    this.#records = records;
    for (const [key, atom] of this.#asked) if (before.has(key) !== records.has(key)) atom.reportChanged();
    this.#whole.reportChanged();
  }
}
