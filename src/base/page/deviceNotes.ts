import { decodeJson } from "../transfer/http";
import { isObject } from "../values/isObject";
import { deviceOwner } from "./deviceOwner";

const PREFIX = "vexo-state-";
const DATE_MARK = "$date";

/** Small things that this device keeps for its owner. All tabs read what was saved last. */
export const deviceNotes = {
  /** Dates, lists and plain objects come back as they were. */
  load<T>(id: string): T | undefined {
    const note = decodeJson(localStorage.getItem(PREFIX + id) ?? "null", true);
    return (restoreDates(note) ?? undefined) as T | undefined;
  },

  save(id: string, note: unknown): void {
    if (deviceOwner.isLeaving) return; // the next owner would find it
    try {
      localStorage.setItem(PREFIX + id, JSON.stringify(markDates(note)));
    } catch {
      // A full device keeps no notes, and nothing else fails.
    }
  },

  /** Searches and selections reveal what somebody worked on. */
  clear(): void {
    for (const key of Object.keys(localStorage)) if (key.startsWith(PREFIX)) localStorage.removeItem(key);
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
