import { runInAction } from "mobx";
import type { Component } from "../../ui/Component";
import type { OpenForm } from "./OpenForm";

/**
 * Does what a user, a formula or a scanner changes as a whole: all values are written first, then formulas, rules
 * and captions follow once, and the page is drawn once.
 */
export class Changes {
  /** How many changes of data there have been. */
  count = 0;
  #isRunning = false;
  #keys = new Set<string>();
  #saved = new Map<Component, string | undefined>();

  constructor(readonly form: OpenForm) {}

  during<T>(work: () => T): T {
    if (this.#isRunning) return work();
    this.#isRunning = true;
    try {
      return runInAction(() => {
        const answer = work();
        this.#settle();
        return answer;
      });
    } finally {
      this.#isRunning = false;
      this.#keys.clear();
      this.#saved.clear();
    }
  }

  /** Notes that the data of a key is another one; of all keys below it when it ends with a dot. */
  note(dataKey: string): void {
    this.count += 1;
    this.during(() => {
      this.#keys.add(dataKey);
      this.form.calculations.touch(dataKey);
    });
  }

  /** Notes that a component shows a written value. */
  noteSaved(component: Component, dataKey?: string): void {
    this.during(() => this.#saved.set(component, dataKey));
  }

  #settle(): void {
    this.form.calculations.settle();
    while (this.#keys.size > 0 || this.#saved.size > 0) {
      const saved = this.#saved;
      const keys = this.#keys;
      for (const [component] of saved) if (component.dataKey) keys.add(component.dataKey);
      this.#saved = new Map();
      this.#keys = new Set();

      this.form.styles.update(keys);
      this.form.captions.update(keys);
      for (const [component, dataKey] of saved) component.fire("save", component, dataKey);
      this.form.calculations.settle();
    }
    this.form.captions.markPages();
  }
}
