import { reaction } from "mobx";
import { counterText } from "../../base/text/counterText";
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
    const { prefix, suffix, startCount, fullPath } = this;
    return counterText(this.keyPath, { prefix, suffix, startCount, fullPath });
  }
}

registerType("counter", Counter);

declare module "../components/types" {
  interface ComponentTypes {
    counter: typeof Counter;
  }
}
