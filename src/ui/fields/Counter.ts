import { reaction } from "mobx";
import { Component, type ComponentEvents, optional, registerType, settings } from "../Component";

const counterSettings = {
  /** Shows the rows around its own, too, as in "1.5". */
  fullPath: false,
  /** What the first row shows. */
  startCount: optional<number>(),
  prefix: optional<string>(),
  suffix: optional<string>(),
  /** Stores what is shown. */
  saveValue: false,
};

interface CounterEvents extends ComponentEvents {
  change: [text: string, before: string | undefined];
}

/** Shows the number of the repeated row that it lies in. */
export class Counter extends settings(counterSettings, Component) {
  declare readonly emits: CounterEvents;

  #stopTelling: (() => void) | undefined;

  override init(): void {
    super.init();
    if (!this.saveValue) return;
    this.#stopTelling = reaction(
      () => this.text,
      (text, before) => this.fire("change", text, before),
      { fireImmediately: true },
    );
  }

  override destroy(): void {
    this.#stopTelling?.();
    super.destroy();
  }

  get text(): string {
    return `${this.prefix ?? ""}${this.#numbers}${this.suffix ?? ""}`;
  }

  get #numbers(): string {
    // "rooms.0.walls.4." holds the keys and the rows in turn.
    const rows = this.keyPath.split(".").filter((_, place) => place % 2 === 1);
    const numbers = rows.map((row) => Number(row) + 1);
    if (numbers.length) numbers.push((numbers.pop() ?? 0) + (this.startCount ?? 1) - 1);
    return this.fullPath ? numbers.join(".") : String(numbers.at(-1) ?? "Not valid");
  }
}

registerType("counter", Counter);

declare module "../components/types" {
  interface ComponentTypes {
    counter: typeof Counter;
  }
}
