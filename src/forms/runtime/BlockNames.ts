import { groupBy } from "../../base/values/groupBy";

/** The names of rows, by what each row is called for good. */
export type NamesOfRows = ReadonlyMap<string, string>;

/** Stands between the names in that of a group: "A | B". */
const BETWEEN = " | ";

/**
 * Lets the blocks of a table go by the names of rows elsewhere, such as the samples that a laboratory has received. A name
 * that another row has, too, isn't followed yet: it may be on its way to another one.
 */
export class BlockNames {
  /** The block of each row: what it was called when its name was its own. */
  #blocks: ReadonlyMap<string, string>;

  constructor(names: NamesOfRows) {
    this.#blocks = ownNames(names);
  }

  /** Returns what the blocks are called now, each in its place. */
  follow(names: NamesOfRows, blocks: readonly string[]): readonly string[] {
    const own = ownNames(names);
    const used = new Set(blocks.flatMap((block) => [block, ...block.split(BETWEEN)]));
    const renamed = new Map<string, string>();
    for (const [row, name] of own) {
      const block = this.#blocks.get(row) ?? name;
      if (block !== name && used.has(block)) renamed.set(block, name);
    }
    // Those whose new name is still another one's wait. Others may wait for them in turn.
    const findWaiting = () => [...renamed].find(([, name]) => used.has(name) && !renamed.has(name));
    for (let waiting = findWaiting(); waiting; waiting = findWaiting()) {
      const [block, name] = waiting;
      renamed.delete(block);
      for (const [row, its] of own) if (its === name) own.delete(row);
    }
    this.#take(own);
    const nameAfter = (name: string) => renamed.get(name) ?? name;
    return blocks.map((block) => renamed.get(block) ?? block.split(BETWEEN).map(nameAfter).join(BETWEEN));
  }

  /** The list was pasted: a name that was there already stands for the same as before, whichever row has it now. */
  relist(names: NamesOfRows): void {
    const known = new Set(this.#blocks.values());
    this.#take(new Map([...ownNames(names)].filter(([, name]) => known.has(name))));
  }

  /** These rows have blocks of such names now, and no other row has. */
  #take(own: NamesOfRows): void {
    const taken = new Set(own.values());
    const others = [...this.#blocks].filter(([row, block]) => !own.has(row) && !taken.has(block));
    this.#blocks = new Map([...others, ...own]);
  }
}

/** Without the names that several rows have. */
function ownNames(names: NamesOfRows): Map<string, string> {
  const rows = groupBy(names.values(), (name) => name);
  return new Map([...names].filter(([, name]) => rows.get(name)?.length === 1));
}
