import { applyChange, changedSince } from "../values/applyChange";
import { copyDeep } from "../values/copyDeep";
import { isSameData } from "../values/isSameData";

type Values = Record<string, unknown>;

/** What a record held when it was handed to a storage. */
export interface Snapshot {
  readonly revision: number;
  readonly values: Values;
}

interface Change {
  saved: unknown;
  revision: number;
  /** The saved list or object was itself changed: what it held before is gone. */
  isInPlace?: boolean;
  /** What a storage was given of it, and may have, although no answer says so. */
  handed?: Map<Snapshot, unknown>;
}

/** Which values of a record differ from what was last loaded or saved, and how. */
export class UnsavedChanges {
  /** Grows with every change. */
  revision = 0;
  /** Most records never change: they do without a map. */
  #changes: Map<string, Change> | undefined;

  constructor(readonly values: Values) {}

  get names(): string[] {
    return [...(this.#changes?.keys() ?? [])];
  }

  has(name: string): boolean {
    return this.#changes?.has(name) ?? false;
  }

  savedValue(name: string): unknown {
    const change = this.#changes?.get(name);
    return change ? change.saved : this.values[name];
  }

  /** To be called before a value changes, or when one has been changed in place. */
  note(name: string, isInPlace = false): void {
    this.#changes ??= new Map();
    this.revision += 1;
    const change = this.#changes.get(name) ?? { saved: this.values[name], revision: 0 };
    change.revision = this.revision;
    if (isInPlace) change.isInPlace = true;
    this.#changes.set(name, change);
  }

  isInPlace(name: string): boolean {
    return this.#changes?.get(name)?.isInPlace ?? false;
  }

  /** A value that reads as before is no change any more, unless a storage was given another one. */
  forget(name: string): void {
    if (!this.#changes?.get(name)?.handed?.size) this.#changes?.delete(name);
  }

  /** Notes what a storage is given of the changes: `stored` has it by name. */
  hand(snapshot: Snapshot, stored: Readonly<Values>): void {
    for (const [name, change] of this.#changes ?? []) {
      change.handed ??= new Map();
      const isNew = ![...change.handed.values()].some((value) => isSameData(value, stored[name]));
      if (isNew) change.handed.set(snapshot, copyDeep(stored[name]));
    }
  }

  /** The storage has refused what it was given. */
  takeBack(snapshot: Snapshot): void {
    for (const { handed } of this.#changes?.values() ?? []) handed?.delete(snapshot);
  }

  /** What storages were given of a value since it was last saved. */
  handedOf(name: string): unknown[] {
    return [...(this.#changes?.get(name)?.handed?.values() ?? [])];
  }

  /** Takes over a newly loaded value as the saved one of a changed field. */
  reload(name: string, next: unknown): void {
    const change = this.#changes?.get(name);
    if (change) change.saved = next;
  }

  /** Makes all changes of a list again on a newly loaded one, also those that storages were given. Returns the last state. */
  changeAgain(name: string, next: unknown): unknown {
    const handed = [...(this.#changes?.get(name)?.handed ?? [])];
    const states = [...handed.map(([, state]) => state), this.values[name]];
    const changed = states.map((state, index) =>
      applyChange(next, changedSince(this.savedValue(name), states.slice(0, index), state), state),
    );
    for (const [index, [snapshot]] of handed.entries()) {
      this.#changes?.get(name)?.handed?.set(snapshot, changed[index]);
      snapshot.values[name] = changed[index];
    }
    return changed.at(-1);
  }

  /** What was changed up to the snapshot counts as saved. Returns the names of what the storage has got. */
  commit(snapshot: Snapshot): string[] {
    const stored: string[] = [];
    for (const [name, change] of this.#changes ?? []) {
      const isSaved = change.revision <= snapshot.revision;
      if (isSaved || change.handed) stored.push(name);
      if (isSaved) this.#changes?.delete(name);
      change.saved = snapshot.values[name];
      change.handed = undefined;
    }
    return stored;
  }

  /** Forgets all changes. Returns the saved value of each. */
  takeAll(): [name: string, saved: unknown][] {
    const changes = [...(this.#changes ?? [])];
    this.#changes = undefined;
    return changes.map(([name, { saved }]) => [name, saved]);
  }
}
