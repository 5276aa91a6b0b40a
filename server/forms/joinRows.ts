import type { RowNames } from "../../src/base/entries/rowNames.ts";
import { addToGroup } from "../../src/base/values/groupBy.ts";
import { DocumentRows, NameList, type Row, RowOrder } from "./DocumentRows.ts";
import type { FormContent } from "./Form.ts";

/** The rows of a document as somebody has left them, as they were before, and as others have left them. */
type States = readonly DocumentRows[];

/** A row that only one side has removed. */
interface RemovedRow extends Pick<Row, "part" | "name"> {
  isOwn: boolean;
  /** Whether it stays: the other side has changed something in it. */
  stays: boolean;
}

/** All rows of three states in one order. Where only the others have moved rows, it is theirs. */
export function commonOrder(states: States): RowOrder {
  const parts = new Set(states.flatMap(({ lists }) => [...lists.keys()]));
  const lists = Array.from(parts, (part) => {
    const own = states.map(({ lists }) => lists.get(part));
    const [mine, old, theirs] = own.map((list) => list?.filled ?? []);
    const [first, second] =
      isReordered(theirs, old) && !isReordered(mine, old) ? [theirs, mine] : [mine, theirs];
    const empty = own.flatMap((list) => list?.names ?? []);
    return [
      part,
      new NameList(new Set([...withOthers(withOthers(first, second), old), ...empty]), true),
    ] as const;
  });
  return new RowOrder(new Map(lists));
}

function isReordered(names: readonly string[], before: readonly string[]): boolean {
  const places = new Map(before.map((name, place) => [name, place]));
  const known = names.flatMap((name) => places.get(name) ?? []);
  return known.some((place, at) => at > 0 && place < known[at - 1]);
}

/** Names with those that only the others have, each behind the one that it follows there. */
function withOthers(names: readonly string[], others: readonly string[]): readonly string[] {
  const known = new Set(names);
  const followers = new Map<string | undefined, string[]>();
  let last: string | undefined;
  for (const name of others) {
    if (known.has(name)) last = name;
    else addToGroup(followers, last, name);
  }
  if (!followers.size) return names;
  const first = followers.get(undefined) ?? [];
  return [...first, ...names.flatMap((name) => [name, ...(followers.get(name) ?? [])])];
}

/** The rows that only one side has removed, by their paths in the common order. */
export function removedRows(states: States, order: RowOrder): ReadonlyMap<string, RemovedRow> {
  const [mine, old, theirs] = states;
  const removed = new Map<string, RemovedRow>();
  const known = new Map<string, RemovedRow>();
  for (const row of states.flatMap(({ rows }) => [...rows])) {
    const [isMine, isOld, isTheirs] = [mine, old, theirs].map((rows) => rows.placeOf(row) !== undefined);
    if (!isOld || isMine === isTheirs) continue;
    const { part, name } = row;
    // All rows of a measurement table have the same blocks.
    const same = known.get(`${part}.${name}`) ?? { part, name, isOwn: !isMine, stays: false };
    known.set(`${part}.${name}`, same);
    removed.set(order.pathOf(row)!, same);
  }
  return removed;
}

/** A joined content whose rows stand in the common order, without those that are gone. */
export function withLeftRows(
  content: FormContent,
  states: States,
  { lists }: RowOrder,
  removed: ReadonlyMap<string, RemovedRow>,
): FormContent {
  const idOf = ({ part, name }: Pick<Row, "part" | "name">) => `${part}.${name}`;
  const known = new Map(Array.from(removed.values(), (row) => [idOf(row), row]));
  const gone = new Set<string>();
  const left = new Map<string, NameList>();
  for (const [part, { names }] of lists) {
    // Who has removed a row that stays has no say in what lies in it.
    const around = rowsIn(part).find((row) => known.has(row));
    const isOwn = around === undefined ? undefined : known.get(around)?.isOwn;
    const own = names.filter((name) => {
      const row = { part, name };
      const [isMine, isOld, isTheirs] = states.map((rows) => rows.placeOf(row) !== undefined);
      const isKept = !isOld || (isMine && isTheirs) || known.get(idOf(row))?.stays;
      const isLeft = isOwn === undefined ? isKept : isOwn ? isTheirs : isMine;
      if (!isLeft) gone.add(idOf(row));
      return isLeft;
    });
    left.set(part, new NameList(own, true));
  }

  const isInGone = (part: string) => rowsIn(part).some((row) => gone.has(row));
  const listed = new Set(states.flatMap(({ values }) => Object.keys(values.rowNames ?? {})));
  const rowNames: RowNames = {};
  for (const [part, { names }] of left) if (listed.has(part) && !isInGone(part)) rowNames[part] = names;
  if (!gone.size) return { ...content, rowNames };
  const common = Object.fromEntries(Array.from(lists, ([part, { names }]) => [part, names]));
  const rows = new DocumentRows({ ...content, rowNames: common }, states[0].schema);
  return { ...content, ...rows.valuesIn(new RowOrder(left)), rowNames };
}

/** What a part may lie in: "rooms" and "rooms.k3f9a2x" for "rooms.k3f9a2x.walls". */
function rowsIn(part: string): string[] {
  return Array.from(part.matchAll(/\./g), ({ index }) => part.slice(0, index));
}
