import { compareStructural, reaction } from "mobx";
import { copyDeep } from "../values/copyDeep";
import { deviceNotes } from "./deviceNotes";
import { deviceOwner } from "./deviceOwner";

/** The views of this page, by their ids. */
const states = new Map<string, unknown>();

/**
 * How people left a view: sizes, columns, the tab that was open. A page finds its views as it left them itself, whatever
 * other tabs do; a new page, as they were left last on this device.
 */
export const viewState = {
  load<T>(id: string): T | undefined {
    if (!states.has(id)) states.set(id, deviceNotes.load(id));
    return states.get(id) as T | undefined;
  },

  save(id: string, state: unknown): void {
    if (deviceOwner.isLeaving) return; // the next owner would find it
    states.set(id, copyDeep(state));
    deviceNotes.save(id, state);
  },

  /** Forgets what this page knows. */
  clear(): void {
    states.clear();
  },

  /** Applies what was saved, then saves what `read` returns whenever it changes, until the view ends. */
  keep<T>(id: string, read: () => T, apply: (saved: Partial<T>) => void, until?: AbortSignal): void {
    const saved = viewState.load<Partial<T>>(id);
    if (saved) apply(saved);
    reaction(read, (state) => viewState.save(id, state), { equals: compareStructural, signal: until });
  },
};
