import { isObject } from "./isObject";
import { isSameData } from "./isSameData";

/** By the fields that were changed, what they held before. Travels with a changed record, whose body stays whole. */
export type ChangedFrom = Readonly<Record<string, unknown>>;

/**
 * Makes a change again on top of what others have stored meanwhile: a list gets what was added to it and loses what was
 * removed from it; any other value is replaced.
 */
export function applyChange(present: unknown, before: unknown, after: unknown): unknown {
  const lists = [present, before, after].map(entriesOf);
  return lists.every((list) => list !== undefined)
    ? mergeLists(...(lists as [Entries, Entries, Entries]))
    : after;
}

/** The record that `sent` asks for: its own changes on top of the stored record. */
export function applyChanges<T extends object>(stored: object, sent: T, changedFrom: ChangedFrom): T {
  const [present, after] = [stored, sent] as ChangedFrom[];
  const changed = Object.keys(changedFrom).map((name) => [
    name,
    applyChange(present[name], changedFrom[name], after[name]),
  ]);
  return { ...present, ...Object.fromEntries(changed) } as T;
}

/** What differs between two states of a record, as it was before. */
export function changesBetween(before: object, after: object): ChangedFrom {
  const [old, next] = [before, after] as ChangedFrom[];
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

/** Objects are known by their id, whatever it is called; those without one by all that they hold. */
function keyOf(entry: unknown): unknown {
  if (!isObject(entry)) return entry;
  const idName = Object.keys(entry).find((name) => /^id$|Id$/.test(name));
  return JSON.stringify(idName ? entry[idName] : entry);
}

/** Precedes all entries. */
const start = Symbol();

function mergeLists(present: Entries, before: Entries, after: Entries): unknown[] {
  const isReordered = !isSameData(common(before, after), common(after, before));
  const [ordering, other] = isReordered ? [after, present] : [present, after];
  const kept = new Set([...ordering.keys()].filter((key) => other.has(key) || !before.has(key)));
  // What the other one has added stays behind the entry that precedes it there.
  let added: unknown[] = [];
  const addedBehind = new Map<unknown, unknown[]>([[start, added]]);
  for (const key of other.keys()) {
    if (kept.has(key)) {
      added = [];
      addedBehind.set(key, added);
    } else if (!ordering.has(key) && !before.has(key)) added.push(key);
  }
  const keys = [start, ...kept].flatMap((key) => [key, ...(addedBehind.get(key) ?? [])]).slice(1);
  const isMine = (key: unknown) => after.has(key) && !isSameData(after.get(key), before.get(key));
  return keys.map((key) => (isMine(key) || !present.has(key) ? after : present).get(key));
}

/** The keys of the one list that the other one has, too. */
function common(list: Entries, other: Entries): unknown[] {
  return [...list.keys()].filter((key) => other.has(key));
}
