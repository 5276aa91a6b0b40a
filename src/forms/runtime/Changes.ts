import { runInAction } from "mobx";
import type { Component } from "../../ui/Component";
import type { OpenForm } from "./OpenForm";

/**
 * Does what a user, a formula or a scanner changes as a whole: all values are written first, then formulas, rules
 * and captions follow once, and the page is drawn once.
 */
export class Changes {
  /** How many changes there have been of data, and of what was typed and refused. */
  count = 0;
  /** Whether formulas and rules are at work, or pages come back: what they do isn't what the user has done. */
  areFollowed = false;
  #isRunning = false;
  #isHeld = false;
  #keys: string[] = [];

  constructor(readonly form: OpenForm) {}

  /** Whether formulas and rules are still to follow something. */
  get isUnderWay(): boolean {
    return this.#isRunning || this.#isHeld;
  }

  during<T>(work: () => T): T {
    if (this.#isRunning) return work();
    const workAndSettle = () => {
      const answer = work();
      if (!this.#isHeld) this.follow(() => this.#settle());
      return answer;
    };
    this.#isRunning = true;
    try {
      return runInAction(() => this.form.document.inOneEdit(workAndSettle));
    } finally {
      this.#isRunning = false;
      if (!this.#isHeld) this.#keys = [];
    }
  }

  /** Lets formulas and rules do their work, or pages come back. */
  follow(work: () => void): void {
    const wereFollowed = this.areFollowed;
    this.areFollowed = true;
    try {
      work();
    } finally {
      this.areFollowed = wereFollowed;
    }
  }

  /** Lets changes pile up, as a paste makes them. */
  hold(): void {
    this.#isHeld = true;
  }

  /** Goes on, with every formula that reads what has changed once. An empty cell that was pasted over a result is no entry. */
  release(): void {
    const { document, calculations } = this.form;
    this.#isHeld = false;
    this.during(() => {
      for (const key of this.#keys) if (document.getValue(key) === null) calculations.renew(key);
    });
  }

  /** Notes that the data of a key is another one; of all keys below it when it ends with a dot. */
  note(dataKey: string): void {
    this.count += 1;
    this.during(() => {
      this.#keys.push(dataKey);
      this.form.calculations.touch(dataKey);
    });
  }

  /** Notes that a component shows another value than before, whatever the document holds under its key. */
  noteShown({ dataKey }: Component): void {
    if (dataKey) this.during(() => this.#keys.push(dataKey));
  }

  #settle(): void {
    const { calculations } = this.form;
    calculations.settle();
    if (this.form.isNewDay) {
      // All results and rules go by one day, as when the document is opened.
      this.form.followNews();
      calculations.settle();
      if (this.form.pages) this.form.styles.updateAll();
    }
    const returned = new Set<string>();
    do {
      while (this.#keys.length > 0) {
        const keys = this.#keys;
        this.#keys = [];
        this.form.lists.followNames(keys);
        this.form.styles.update(keys);
        this.form.captions.update(keys);
        calculations.settle();
      }
      for (const key of this.form.hiddenEntries.follow(returned)) this.note(key);
      calculations.settle();
      this.form.captions.markPages(); // a table that is checked takes what is typed in it
    } while (this.#keys.length > 0);
  }
}
