import { removeWhere } from "../values/removeWhere";
import type { DataEntry } from "./DataEntry";
import { standsForAllRows } from "./dataKeys";

/** What is found of a key: its value and all below it, what has a hyphen after the key, or both. */
export type Wanted = "values" | "subKeys" | "all";

/** Where a row goes: to another position, or nowhere (false). Without a result it stays. */
export type RowMove = (row: number) => number | false | undefined;

/** What stands between two dots of a key: a name, or the position of a row. */
type Part = string | number;

/** One key, and all that begin with it and a dot. */
class Branch {
  entry: DataEntry | undefined;
  /** Grows with the entry's position in the list. */
  order = 0;
  /** Holds the next entry of the same key. */
  twin: Branch | undefined;
  below: Map<Part, Branch> | undefined;
}

/**
 * Finds the entries of a document's data. They stay a plain list in the order in which they came. It may hold a key
 * several times until somebody has chosen a value: the first one counts, and the others go with it. The index is a tree of
 * the keys' parts, so that a row is read or moved without a look at the others.
 */
export class DataIndex {
  readonly #root = new Branch();
  #count = 0;
  #lastOrder = 0;

  constructor(readonly entries: DataEntry[]) {
    for (const entry of entries) this.#take(entry);
  }

  /** False when the list was changed by others. */
  describes(entries: readonly DataEntry[]): boolean {
    return entries === this.entries && entries.length === this.#count;
  }

  find(key: string): DataEntry | undefined {
    return descend(this.#root, key, childOf)?.entry;
  }

  /** In the order of the list. A key without a row index stands for all rows, or for the given outermost ones. */
  findAll(key: string, wanted: Wanted, outerRows?: readonly number[]): DataEntry[] {
    const parts = partsOf(key);
    const last = parts.pop() ?? "";
    const isPattern = standsForAllRows(key);
    let owners = [this.#root];
    for (const [level, part] of parts.entries()) {
      const named = owners.flatMap((owner) => childOf(owner, part) ?? []);
      owners = isPattern ? rowsOf(named, level === 0 ? outerRows : undefined) : named;
    }

    const found: Branch[] = [];
    for (const owner of owners) {
      collect(childOf(owner, last), found, wanted === "subKeys");
      if (wanted !== "values") collectSubKeys(owner, `${last}-`, found);
    }
    return found.sort((one, other) => one.order - other.order).map(({ entry }) => entry as DataEntry);
  }

  /** The rows under a path like "tbl.", up to the last one; undefined when nothing begins so. */
  countRows(path: string): number | undefined {
    const below = this.#branchAt(path)?.below;
    if (!below?.size) return undefined;
    let count = 0;
    for (const [part, branch] of below) if (isRow(part, branch)) count = Math.max(count, part + 1);
    return count;
  }

  add(entry: DataEntry): void {
    this.entries.push(entry);
    this.#take(entry);
  }

  remove(key: string): void {
    const branch = descend(this.#root, key, childOf);
    if (!branch?.entry) return;
    for (const entry of entriesOf(branch)) {
      this.entries.splice(this.entries.indexOf(entry), 1);
      this.#count -= 1;
    }
    Object.assign(branch, new Branch(), { below: branch.below });
    prune(this.#root, partsOf(key));
  }

  /** Gives the entries of the rows under a path like "tbl." other keys, or removes them. */
  moveRows(path: string, move: RowMove): void {
    const owner = this.#branchAt(path);
    if (!owner?.below) return;
    const moved = new Map<Part, Branch>();
    const dropped: Branch[] = [];
    for (const [part, branch] of owner.below) {
      const next = (typeof part === "number" ? move(part) : undefined) ?? part;
      if (next === false) collect(branch, dropped);
      else moved.set(next, branch);
      if (next !== false && next !== part) rename(branch, path + next);
    }
    owner.below = moved;
    this.#drop(dropped);
    prune(this.#root, partsOf(path.slice(0, -1)));
  }

  #drop(branches: readonly Branch[]): void {
    if (branches.length === 0) return;
    const gone = new Set(branches.flatMap(entriesOf));
    this.#count -= removeWhere(this.entries, (entry) => gone.has(entry)).length;
  }

  #branchAt(path: string): Branch | undefined {
    return descend(this.#root, path.slice(0, -1), childOf);
  }

  #take(entry: DataEntry): void {
    let branch = descend(this.#root, entry.k, grow) as Branch;
    while (branch.entry) {
      branch.twin ??= new Branch();
      branch = branch.twin;
    }
    branch.entry = entry;
    branch.order = ++this.#lastOrder;
    this.#count += 1;
  }
}

/** Follows a key part by part. It isn't split: every value that is read or written comes through here. */
function descend(root: Branch, key: string, step: typeof childOf): Branch | undefined {
  let branch: Branch | undefined = root;
  for (let start = 0; branch && start <= key.length; ) {
    const dot = key.indexOf(".", start);
    const end = dot < 0 ? key.length : dot;
    branch = step(branch, readPart(key, start, end));
    start = end + 1;
  }
  return branch;
}

function partsOf(key: string): Part[] {
  return key.split(".").map((part) => readPart(part));
}

/** Only a number as a row is written counts as one: "01" is a name. */
function readPart(key: string, start = 0, end = key.length): Part {
  const length = end - start;
  const mayBeRow = length === 1 || (length > 1 && length < 16 && key[start] !== "0");
  let row = mayBeRow ? 0 : Number.NaN;
  for (let at = start; at < end && row >= 0; at += 1) {
    const digit = key.charCodeAt(at) - 48;
    row = digit >= 0 && digit <= 9 ? row * 10 + digit : Number.NaN;
  }
  return row >= 0 ? row : key.slice(start, end);
}

function childOf(branch: Branch, part: Part): Branch | undefined {
  return branch.below?.get(part);
}

function grow(branch: Branch, part: Part): Branch {
  branch.below ??= new Map();
  const known = branch.below.get(part);
  if (known) return known;
  const child = new Branch();
  branch.below.set(part, child);
  return child;
}

function isRow(part: Part, { below }: Branch): part is number {
  return typeof part === "number" && Boolean(below?.size);
}

function rowsOf(owners: readonly Branch[], positions: readonly number[] | undefined): Branch[] {
  if (positions) return owners.flatMap((owner) => positions.flatMap((row) => childOf(owner, row) ?? []));
  const rows: Branch[] = [];
  for (const { below } of owners) {
    below?.forEach((branch, part) => {
      if (isRow(part, branch)) rows.push(branch);
    });
  }
  return rows;
}

/** All entries of one key. */
function entriesOf(branch: Branch): DataEntry[] {
  const entries: DataEntry[] = [];
  for (let same: Branch | undefined = branch; same?.entry; same = same.twin) entries.push(same.entry);
  return entries;
}

/** Adds all that holds an entry, here and below; or only what lies behind a part with a hyphen. */
function collect(branch: Branch | undefined, found: Branch[], needsHyphen = false): void {
  if (branch?.entry && !needsHyphen) found.push(branch);
  branch?.below?.forEach((child, part) => {
    collect(child, found, needsHyphen && !String(part).includes("-"));
  });
}

function collectSubKeys({ below }: Branch, start: string, found: Branch[]): void {
  below?.forEach((branch, part) => {
    if (typeof part === "string" && part.startsWith(start)) collect(branch, found);
  });
}

function rename(branch: Branch, key: string): void {
  for (const entry of entriesOf(branch)) entry.k = key;
  if (!branch.below) return;
  const path = `${key}.`;
  branch.below.forEach((child, part) => {
    rename(child, path + part);
  });
}

/** Removes the branches on the way to a key that are left empty: their rows don't count any more. */
function prune(owner: Branch, [part, ...rest]: readonly Part[]): void {
  const branch = childOf(owner, part);
  if (!branch) return;
  if (rest.length > 0) prune(branch, rest);
  if (!branch.entry && !branch.below?.size) owner.below?.delete(part);
}
