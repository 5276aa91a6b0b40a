import { addToGroup, groupBy } from "../../src/base/values/groupBy.ts";
import { type DocumentRows, idOf, NameList, type Row, RowOrder } from "./DocumentRows.ts";

/** The rows of a document as somebody has left them, as they were before, and as others have left them. */
type States = readonly DocumentRows[];

type Side = "own" | "others";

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
  return new RowOrder(states[0].schema, new Map(lists));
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

/**
 * What is left of the rows of two sides. One that only one side has removed is gone, unless the other has entered something in
 * it: then it is up to that side alone what lies there.
 * @param entered the ids of the rows in which each side has entered something
 */
export function leftRows(
  states: States,
  order: RowOrder,
  entered: Record<Side, ReadonlySet<string>>,
): { left: RowOrder; deciderOf(key: string): Side | undefined; isKeptByOthers(row: Row): boolean } {
  const { schema, lists } = order;
  const decidedBy = new Map<string, Side>();
  const gone = new Set<string>();
  const isLeft = (row: Pick<Row, "part" | "name">, decider?: Side) => {
    const [isMine, wasThere, isTheirs] = states.map((rows) => rows.has(row));
    if (decider) return decider === "own" ? isMine : isTheirs;
    if (!wasThere || isMine === isTheirs) return isMine || isTheirs;
    const side = isMine ? "own" : "others";
    if (entered[side].has(idOf(row))) decidedBy.set(idOf(row), side);
    return decidedBy.has(idOf(row));
  };
  const deciderIn = (rows: readonly string[]) => rows.flatMap((row) => decidedBy.get(row) ?? [])[0];
  const left = new Map<string, NameList>();
  // The path of a part begins with those of the rows around it.
  for (const part of [...lists.keys()].sort((one, other) => one.length - other.length)) {
    const around = rowsIn(part);
    if (around.some((row) => gone.has(row))) continue;
    const decider = deciderIn(around);
    const names = groupBy(lists.get(part)?.names ?? [], (name) => isLeft({ part, name }, decider));
    left.set(part, new NameList(names.get(true), true));
    for (const name of names.get(false) ?? []) gone.add(idOf({ part, name }));
  }
  return {
    left: new RowOrder(schema, left),
    deciderOf: (key) => (decidedBy.size ? deciderIn(order.rowsAround(key).map(idOf)) : undefined),
    isKeptByOthers: (row) => decidedBy.get(idOf(row)) === "others",
  };
}

/** What a part may lie in: "rooms" and "rooms.k3f9a2x" for "rooms.k3f9a2x.walls". */
function rowsIn(part: string): string[] {
  return Array.from(part.matchAll(/\./g), ({ index }) => part.slice(0, index));
}
