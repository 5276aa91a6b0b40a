import { WatchedValue } from "./WatchedValue";

interface WatchOptions {
  /** Reads an observable. */
  source: () => unknown;
  /** Everybody who asks for this name gets the same value; the options of the first count. */
  unique?: boolean;
  onchange?: (value: unknown, before: unknown) => void;
}

const parameters = new Map<string | symbol, { watched: WatchedValue<unknown>; lifetime: AbortController }>();

/** Keeps watched values. The unique ones can be waited for by their names. @public */
export const ValueWatcher = {
  get(name: string, { source, unique, onchange }: WatchOptions): WatchedValue<unknown> | undefined {
    if (!name) return undefined;
    const key = unique ? name : Symbol(name);
    const known = parameters.get(key);
    if (known) return known.watched;
    const entry = { watched: new WatchedValue(source), lifetime: new AbortController() };
    if (onchange) entry.watched.onChange(onchange, entry.lifetime.signal);
    parameters.set(key, entry);
    return entry.watched;
  },

  /** Rejects when no value has that name, or when it is removed first. */
  async waitFor(name: string, expected: unknown): Promise<void> {
    const entry = parameters.get(name);
    if (!entry) throw new Error(`No value is watched as "${name}".`);
    await entry.watched.waitFor(expected, entry.lifetime.signal);
  },

  remove(key: string | symbol): void {
    parameters.get(key)?.lifetime.abort();
    parameters.delete(key);
  },

  destroy(): void {
    for (const key of parameters.keys()) ValueWatcher.remove(key);
  },
};
