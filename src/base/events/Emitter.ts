type Listener<Arguments extends unknown[]> = (...args: Arguments) => unknown;

/**
 * Events by name, each with the arguments that `Events` declares.
 * A listener that returns false stops the event: later listeners aren't called, and `fire` returns false.
 */
export class Emitter<Events extends { [Name in keyof Events]: unknown[] }> {
  readonly #listeners = new Map<keyof Events, Set<Listener<never>>>();

  /** Listens until the returned function is called or `until` is aborted. */
  on<Name extends keyof Events>(
    name: Name,
    listener: Listener<Events[Name]>,
    until?: AbortSignal,
  ): () => void {
    const listeners = this.#listeners.get(name) ?? new Set();
    this.#listeners.set(name, listeners);
    const heard: Listener<Events[Name]> = (...args) => listener(...args);
    const end = () => {
      listeners.delete(heard);
      until?.removeEventListener("abort", end);
    };
    if (until?.aborted) return end;
    listeners.add(heard);
    until?.addEventListener("abort", end, { once: true });
    return end;
  }

  /** Listens to the next event only. */
  once<Name extends keyof Events>(
    name: Name,
    listener: Listener<Events[Name]>,
    until?: AbortSignal,
  ): () => void {
    const end = this.on(
      name,
      (...args) => {
        end();
        return listener(...args);
      },
      until,
    );
    return end;
  }

  /** Calls the listeners in the order in which they came; returns false when one of them stopped the event. */
  fire<Name extends keyof Events>(name: Name, ...args: Events[Name]): boolean {
    const listeners = this.#listeners.get(name);
    if (!listeners) return true;
    for (const listener of [...listeners] as Listener<Events[Name]>[])
      if (listener(...args) === false) return false;
    return true;
  }

  hasListeners(name: keyof Events): boolean {
    return Boolean(this.#listeners.get(name)?.size);
  }
}
