import { action, observable } from "mobx";

/** The masks over one view. Each request for one is ended by itself: ending one leaves the others. */
export class LoadMask {
  readonly #texts = observable.array<string>();

  /** What the mask says; nothing when there is none. */
  get text(): string | undefined {
    return this.#texts.at(-1);
  }

  @action
  add(text: string): void {
    this.#texts.push(text);
  }

  @action
  remove(): void {
    this.#texts.pop();
  }
}
