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

  /** Returns what the blocks are called now, each in its place. Those that have become nobody's are called "". */
  follow(
    names: NamesOfRows,
    blocks: readonly string[],
    isDeleted: (row: string) => boolean,
  ): readonly string[] {
    const used = new Set(blocks.flatMap((block) => block.split(BETWEEN)));
    const known = [...this.#rows].filter(([name]) => used.has(name));
    const withBlocks = new Set(known.map(([, row]) => row));
    const rows = rowsByName(names);
    const inherited = new Set(known.flatMap(([name, row]) => (rows.has(name) && isDeleted(row) ? name : [])));
    // A row with blocks of its own brings them along. Any other may be the deleted one, entered again.
    const isLost = (name: string) => inherited.has(name) && withBlocks.has(rows.get(name) ?? "");
    const next = (name: string) => names.get(this.#rows.get(name) ?? "") || (isLost(name) ? "" : name);
    const called = [...names.values()];
    const isTaken = (name: string) =>
      called.indexOf(name) !== called.lastIndexOf(name) || (used.has(name) && next(name) === name);
    // Whoever renumbers a list gives rows the names of others for a while: all wait until each has its own.
    if ([...used].some((name) => next(name) !== name && isTaken(next(name)))) return blocks;

    const renamed = blocks.map((block) => {
      // A group goes on without the lost one, unless those that are left have a block of their own.
      const left = block.split(BETWEEN).filter(next).join(BETWEEN);
      const isThere = left !== block && blocks.includes(left);
      return isThere ? "" : left.split(BETWEEN).map(next).join(BETWEEN);
    });
    const theirs = known.filter(([name]) => !inherited.has(name));
    this.#rows = new Map([...rows, ...theirs.map(([name, row]) => [next(name), row] as const)]);
    return renamed;
  }

  /** Another list was pasted: a name that was there already stands for the same as before, whichever row has it now. */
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
