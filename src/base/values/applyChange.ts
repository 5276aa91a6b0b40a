import { isEmpty } from "./isEmpty";
import { isObject } from "./isObject";
import { isSameData } from "./isSameData";

/**
 * By the fields that were changed, what they held before: null where that was nothing, because JSON leaves out what is
 * undefined. Travels with a changed record, whose body stays whole.
 */
export type ChangedFrom = Readonly<Record<string, NonNullable<unknown> | null>>;

/**
 * By the fields that are back at what they held before, what a storage was given of them meanwhile. It may have arrived,
 * although no answer says so.
 */
export type TakenBack = Readonly<Record<string, readonly unknown[]>>;

type Values = Readonly<Record<string, unknown>>;

/** Members that are one value, whatever they consist of: of two filters, parts together would say what nobody has written. */
const WHOLE = new Set(["restrictor"]);
/** Members that people write on together: every line that one of them adds stays. */
const PROSE = new Set(["description"]);

/**
 * Makes a change again on top of what others have stored meanwhile: a list gets what was added to it and loses what was
 * removed from it, and of an object only those members change that are others; any other value is replaced.
 */
export function applyChange(stored: unknown, former: unknown, after: unknown): unknown {
  // Nothing stands for an empty list, or an object without members.
  const nothing = Array.isArray(after) ? [] : isObject(after) ? {} : undefined;
  const [present, before] = [stored, former].map((value) => value ?? nothing);
  if (isObject(present) && isObject(before) && isObject(after))
    return applyChanges(present, after, changesBetween(before, after));
  const lists = [present, before, after].map(entriesOf);
  return lists.every((list) => list !== undefined)
    ? mergeLists(...(lists as [Entries, Entries, Entries]))
    : after;
}

/** The record that `sent` asks for: its own changes on top of the stored record. */
export function applyChanges<T extends object>(
  stored: object,
  sent: T,
  changedFrom: Values,
  takenBack: TakenBack = {},
): T {
  const [present, after] = [stored, sent] as Values[];
  const changed = Object.keys(changedFrom).map((name) => [
    name,
    changeMember(name, present[name], changedFrom[name], after[name]),
  ]);
  const back = Object.entries(takenBack).map(([name, given]) => [
    name,
    hasArrived(given, present[name]) ? after[name] : present[name],
  ]);
  return { ...present, ...Object.fromEntries([...changed, ...back]) } as T;
}

function changeMember(name: string, stored: unknown, former: unknown, after: unknown): unknown {
  if (WHOLE.has(name)) return after;
  if (!isProse(name, stored, former, after)) return applyChange(stored, former, after);
  if (isSameData(stored, former)) return after;
  return textOf(applyChange(linesOf(stored), linesOf(former), linesOf(after)));
}

function isProse(name: string, ...values: unknown[]): boolean {
  return PROSE.has(name) && values.every((value) => typeof (value ?? "") === "string");
}

/** A text's lines, each with its number among equal ones before it: no two are the same. */
function linesOf(text: unknown): string[] {
  const counts = new Map<string, number>();
  const lines = text ? String(text).split(/\r?\n/) : [];
  return lines.map((line) => {
    const count = counts.get(line) ?? 0;
    counts.set(line, count + 1);
    return `${count} ${line}`;
  });
}

function textOf(lines: unknown): string {
  return (lines as string[]).map((line) => line.slice(line.indexOf(" ") + 1)).join("\n");
}

/** Whether the stored value is one that its user has sent: any other is a colleague's. Servers may leave out an empty one. */
export function hasArrived(given: readonly unknown[], stored: unknown): boolean {
  return given.some((value) => isSameData(value, stored) || (saysNothing(value) && saysNothing(stored)));
}

function saysNothing(value: unknown): boolean {
  return value === false || isEmpty(value);
}

/**
 * The state that a change is to be told from when states between may have been stored, too. Whatever one of them lacks
 * counts as added, and whatever one of them has alone as removed.
 */
export function changedSince(before: unknown, between: readonly unknown[], after: unknown): unknown {
  if (between.length === 0) return before;
  if (isObject(after) && [before, ...between].every(isObject))
    return recordSince(before as object, between as object[], after);
  const states = [before, ...between].map(entriesOf);
  const last = entriesOf(after);
  if (!last || !states.every((state) => state !== undefined))
    return [before, ...between].find((state) => !isSameData(state, after)) ?? before;
  const common = (one: Entries, other: Entries) => [...one.keys()].filter((key) => other.has(key));
  const reordered = states.find((state) => !isSameData(common(state, last), common(last, state)));
  const keys = new Set([reordered ?? states[0], ...states].flatMap((state) => [...state.keys()]));
  return [...keys]
    .filter((key) => !last.has(key) || states.every((state) => state.has(key)))
    .map((key) => {
      const held = states.flatMap((state) => (state.has(key) ? [state.get(key)] : []));
      return held.find((entry) => !isSameData(entry, last.get(key))) ?? held[0];
    });
}

/** Like `changedSince`, for each member of a record. */
export function recordSince<T extends object>(before: T, between: readonly T[], after: T): T {
  if (between.length === 0) return before;
  const [now, ...states] = [after, before, ...between] as Values[];
  const names = Object.keys(Object.assign({}, ...states));
  const held = (name: string) => {
    const [first, ...others] = states.map((state) => state[name]);
    if (!isProse(name, first, ...others, now[name])) return changedSince(first, others, now[name]);
    return textOf(changedSince(linesOf(first), others.map(linesOf), linesOf(now[name])));
  };
  return Object.fromEntries(names.map((name) => [name, held(name)])) as T;
}

/** What differs between two states of a record, as it was before. */
export function changesBetween(before: object, after: object): ChangedFrom {
  const [old, next] = [before, after] as Values[];
  const names = [...new Set([...Object.keys(old), ...Object.keys(next)])];
  const changed = names.filter((name) => !isSameData(old[name], next[name]));
  return Object.fromEntries(changed.map((name) => [name, old[name] ?? null]));
}

/** A record as its user has changed it, with what it was changed from. */
export function withChanges<T extends object>(before: object, after: T): T & { changedFrom: ChangedFrom } {
  return { ...after, changedFrom: changesBetween(before, after) };
}

/** A list's entries by what tells them apart. */
type Entries = ReadonlyMap<unknown, unknown>;

/** Nothing for what is no list, and for one in which an entry stands twice: nobody can say which of them was removed. */
function entriesOf(value: unknown): Entries | undefined {
  if (!Array.isArray(value)) return undefined;
  const entries = new Map(value.map((entry) => [keyOf(entry), entry]));
  return entries.size === value.length ? entries : undefined;
}

/**
 * Objects are known by their id, whatever it is called; those without one by all that they hold, in whatever order. Some
 * senders leave out members that say nothing, and others don't.
 */
function keyOf(entry: unknown): unknown {
  if (!isObject(entry)) return entry;
  const idName = idNameOf(entry);
  if (idName) return JSON.stringify(entry[idName]);
  const telling = Object.entries(entry).filter(([, value]) => !saysNothing(value));
  return JSON.stringify(telling.sort(([one], [other]) => (one < other ? -1 : 1)));
}

function idNameOf(entry: object): string | undefined {
  return Object.keys(entry).find((name) => /^id$|Id$/.test(name));
}

/** Precedes all entries. */
const start = Symbol();

/** The present list stays in its order. What the user has moved or added stands behind what precedes it in theirs. */
function mergeLists(stored: Entries, before: Entries, sent: Entries): unknown[] {
  const [present, after] = [stored, sent].map((entries) => asBefore(entries, before));
  const unmoved = keysInOrder(before, after);
  const staying = new Set([...present.keys()].filter((key) => !before.has(key) || unmoved.has(key)));
  let moved: unknown[] = [];
  const movedBehind = new Map<unknown, unknown[]>([[start, moved]]);
  for (const key of after.keys()) {
    if (staying.has(key)) {
      moved = [];
      movedBehind.set(key, moved);
    } else if (present.has(key) || !before.has(key)) moved.push(key);
  }
  const keys = [start, ...staying].flatMap((key) => [key, ...(movedBehind.get(key) ?? [])]).slice(1);
  return keys.map((key) => mergeEntries(present.get(key), before.get(key), after.get(key)));
}

function mergeEntries(present: unknown, before: unknown, after: unknown): unknown {
  return after === undefined || isSameData(before, after) ? present : applyChange(present, before, after);
}

/** Objects without an id go on to be known by what they held, where they stand between the same entries as before. */
function asBefore(entries: Entries, before: Entries): Entries {
  const common = keysInOrder(before, entries);
  const runsIn = (list: Entries, other: Entries) => {
    const runs: unknown[][] = [[]];
    for (const [key, entry] of list) {
      if (common.has(key)) runs.push([]);
      else if (!other.has(key) && isObject(entry) && !idNameOf(entry)) runs.at(-1)?.push(key);
    }
    return runs;
  };
  const gone = runsIn(before, entries);
  const changed = runsIn(entries, before).flatMap((run, at) =>
    run.length === gone[at].length ? run.map((key, place) => [key, gone[at][place]] as const) : [],
  );
  if (!changed.length) return entries;
  const names = new Map(changed);
  return new Map(Array.from(entries, ([key, entry]) => [names.get(key) ?? key, entry]));
}

interface Chain {
  key: unknown;
  place: number;
  previous?: Chain;
}

/** The most keys that stand in the same order in both lists: all others have been moved. */
function keysInOrder(before: Entries, after: Entries): Set<unknown> {
  const places = new Map([...before.keys()].map((key, place) => [key, place]));
  /** Of all chains of one length, the one that ends first. The longest is the last. */
  const chains: Chain[] = [];
  for (const key of after.keys()) {
    const place = places.get(key);
    if (place === undefined) continue;
    const length = countEndingBefore(place, chains);
    chains[length] = { key, place, previous: chains[length - 1] };
  }
  const keys = new Set<unknown>();
  for (let chain = chains.at(-1); chain; chain = chain.previous) keys.add(chain.key);
  return keys;
}

function countEndingBefore(place: number, chains: readonly Chain[]): number {
  let [from, to] = [0, chains.length];
  while (from < to) {
    const middle = Math.floor((from + to) / 2);
    if (chains[middle].place < place) from = middle + 1;
    else to = middle;
  }
  return from;
}
