import { action, observable } from "mobx";

interface Request {
  text: string;
  overWindows?: boolean;
}

/** The masks over one view. Each request for one is ended by itself: ending one leaves the others. */
export class LoadMask {
  readonly #requests = observable.array<Request>([], { deep: false });

  /** What the mask says; nothing when there is none. */
  get text(): string | undefined {
    return this.#requests.at(-1)?.text;
  }

  /** Whether the mask lies over the modal windows that are open, too. */
  get overWindows(): boolean {
    return this.#requests.some((request) => request.overWindows);
  }

  @action
  add(text: string, overWindows?: boolean): void {
    this.#requests.push({ text, overWindows });
  }

  @action
  remove(): void {
    this.#requests.pop();
  }
}
