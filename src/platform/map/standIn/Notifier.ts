import type { MapEvent } from "../MapControl";

/** What handlers can be added to. There are thousands of these, so it keeps no more than a list. */
export class Notifier {
  readonly #handlers: { name: string; handler(event: MapEvent<unknown>): void }[] = [];

  on(name: string, handler: (event: MapEvent<never>) => void): void {
    this.#handlers.push({ name, handler });
  }

  protected notify(event: string): void {
    for (const { name, handler } of this.#handlers) if (name === event) handler({ target: this });
  }
}
