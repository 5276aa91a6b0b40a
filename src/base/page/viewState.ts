import { compareStructural, reaction } from "mobx";
import { decodeJson } from "../transfer/http";
import { isObject } from "../values/isObject";
import { deviceOwner } from "./deviceOwner";

const PREFIX = "vexo-state-";
const DATE_MARK = "$date";

/** How people left a view: sizes, columns, the tab that was open. Kept on this device, under the view's own id. */
export const viewState = {
  /** What was saved last. Dates, lists and plain objects come back as they were. */
  load<T>(id: string): T | undefined {
    const state = decodeJson(localStorage.getItem(PREFIX + id) ?? "null", true);
    return (restoreDates(state) ?? undefined) as T | undefined;
  },

  save(id: string, state: unknown): void {
    if (deviceOwner.isLeaving) return; // the next owner would find it
    try {
      localStorage.setItem(PREFIX + id, JSON.stringify(markDates(state)));
    } catch {
      // A full device forgets how a view was left, and nothing else.
    }
  },

  /** Forgets every view: searches and selections reveal what somebody worked on. */
  clear(): void {
    for (const key of Object.keys(localStorage)) if (key.startsWith(PREFIX)) localStorage.removeItem(key);
  },

  /** Applies what was saved, then saves what `read` returns whenever it changes, until the view ends. */
  keep<T>(id: string, read: () => T, apply: (saved: Partial<T>) => void, until?: AbortSignal): void {
    const saved = viewState.load<Partial<T>>(id);
    if (saved) apply(saved);
    reaction(read, (state) => viewState.save(id, state), { equals: compareStructural, signal: until });
  },
};

function markDates(value: unknown): unknown {
  if (value instanceof Date) return { [DATE_MARK]: value.getTime() };
  return mapMembers(value, markDates);
}

function restoreDates(value: unknown): unknown {
  if (isObject(value) && DATE_MARK in value) return new Date(Number(value[DATE_MARK]));
  return mapMembers(value, restoreDates);
}

function mapMembers(value: unknown, change: (member: unknown) => unknown): unknown {
  if (Array.isArray(value)) return value.map(change);
  if (typeof value !== "object" || value === null) return value;
  return Object.fromEntries(Object.entries(value).map(([name, member]) => [name, change(member)]));
}
