/**
 * Rows that a change concerns, by their positions in the outermost repeated parts of a form. A changed cell mustn't
 * cost a whole table; what lies deeper is worked out with its outermost row.
 */
export class RowSet {
  readonly #single = new Set<number>();
  #from = Number.POSITIVE_INFINITY;

  static all(): RowSet {
    return new RowSet().addFrom(0);
  }

  get isAll(): boolean {
    return this.#from === 0;
  }

  get isEmpty(): boolean {
    return this.#single.size === 0 && this.#from === Number.POSITIVE_INFINITY;
  }

  /** Its rows, unless it has all from one on. */
  get listed(): number[] | undefined {
    return this.#from === Number.POSITIVE_INFINITY ? [...this.#single] : undefined;
  }

  /** Adds a row. What lies outside of all rows concerns them all. */
  add(row: number | undefined): this {
    if (row === undefined) return this.addFrom(0);
    this.#single.add(row);
    return this;
  }

  /** Adds a row with all behind it. */
  addFrom(row: number): this {
    this.#from = Math.min(this.#from, row);
    return this;
  }

  /** The rows that another set has, too. */
  sharedWith(other = new RowSet()): RowSet {
    const rows = [...this.#single, ...other.#single].filter((row) => this.has(row) && other.has(row));
    const shared = new RowSet().addFrom(Math.max(this.#from, other.#from));
    for (const row of rows) shared.add(row);
    return shared;
  }

  has(row: number): boolean {
    return row >= this.#from || this.#single.has(row);
  }

  /** The rows of a part that has so many. */
  within(count: number): number[] {
    const single = [...this.#single].filter((row) => row < count && row < this.#from);
    const others = Array.from({ length: Math.max(0, count - this.#from) }, (_, at) => this.#from + at);
    return [...single, ...others];
  }
}
