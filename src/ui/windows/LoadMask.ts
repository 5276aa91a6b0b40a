import { action, observable } from "mobx";
import { painted } from "../painted";

interface Request {
  text: string;
  overWindows?: boolean;
}

/** The masks over one view. Each request for one is ended by itself: ending one leaves the others. */
export class LoadMask {
  readonly #requests = observable.array<Request>([], { deep: false });
  #painted = Promise.resolve();

  /** What the mask says; nothing when there is none. */
  get text(): string | undefined {
    return this.#requests.at(-1)?.text;
  }

  /** Whether the mask lies over the modal windows that are open, too. */
  get overWindows(): boolean {
    return this.#requests.some((request) => request.overWindows);
  }

  /** Resolves when the mask has been painted: at once where one is there that says the same. */
  @action
  add(text: string, overWindows?: boolean): Promise<void> {
    const before = this.text;
    this.#requests.push({ text, overWindows });
    if (text !== before) this.#painted = painted();
    return this.#painted;
  }

  @action
  remove(): void {
    this.#requests.pop();
  }

  /** Runs work under the mask, and returns its result. */
  async during<T>(work: () => T | Promise<T>, text: string, overWindows?: boolean): Promise<T> {
    await this.add(text, overWindows);
    try {
      return await work();
    } finally {
      this.remove();
    }
  }
}
