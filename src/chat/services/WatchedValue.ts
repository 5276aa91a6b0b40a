import { reaction, when } from "mobx";

/** An observable value that can be waited for. */
export class WatchedValue<Value> {
  constructor(readonly read: () => Value) {}

  get value(): Value {
    return this.read();
  }

  /** Resolves as soon as the value is the expected one. Rejects, without a reason, when `until` is aborted first. */
  async waitFor(expected: Value, until?: AbortSignal): Promise<void> {
    await when(() => this.value === expected, { signal: until }).catch(() => Promise.reject());
  }

  onChange(callback: (value: Value, before: Value) => void, until?: AbortSignal): void {
    reaction(this.read, callback, { signal: until });
  }
}
