/** The names of rows, by what each row is called for good. */
export type NamesOfRows = ReadonlyMap<string, string>;

/** Stands between the names in that of a group: "A | B". */
const BETWEEN = " | ";

/** Lets the blocks of a table go by the names of rows elsewhere, such as the samples that a laboratory has received. */
export class BlockNames {
  /** The row that each name stands for. */
  #rows: ReadonlyMap<string, string>;

  constructor(names: NamesOfRows) {
    this.#rows = rowsByName(names);
  }

  /** Returns what the blocks are called now, each in its place. */
  follow(names: NamesOfRows, blocks: readonly string[]): readonly string[] {
    const used = new Set(blocks.flatMap((block) => block.split(BETWEEN)));
    const next = (name: string) => names.get(this.#rows.get(name) ?? "") || name;
    const called = [...names.values()];
    const isTaken = (name: string) =>
      called.indexOf(name) !== called.lastIndexOf(name) || (used.has(name) && next(name) === name);
    // Whoever renumbers a list gives rows the names of others for a while: all wait until each has its own.
    if ([...used].some((name) => next(name) !== name && isTaken(next(name)))) return blocks;

    const renamed = blocks.map((block) => block.split(BETWEEN).map(next).join(BETWEEN));
    const theirs = [...this.#rows].filter(([name]) => used.has(name));
    this.#rows = new Map([...rowsByName(names), ...theirs.map(([name, row]) => [next(name), row] as const)]);
    return renamed;
  }

  /** The list was pasted: a name that was there already stands for the same as before, whichever row has it now. */
  relist(names: NamesOfRows): void {
    const known = [...rowsByName(names)].filter(([name]) => this.#rows.has(name));
    const rows = new Set(known.map(([, row]) => row));
    this.#rows = new Map([...[...this.#rows].filter(([, row]) => !rows.has(row)), ...known]);
  }
}

/** Where several rows have a name, it is the first one's. */
function rowsByName(names: NamesOfRows): Map<string, string> {
  return new Map([...names].reverse().map(([row, name]) => [name, row]));
}
