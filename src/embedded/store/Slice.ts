import { observableRef, runInAction } from "mobx";

/** One part of the layer's state. A change makes a new state: what was read before stays as it was. */
export class Slice<State extends object> {
  @observableRef accessor state: Readonly<State>;
  readonly #initial: Readonly<State>;

  constructor(initial: State) {
    this.#initial = initial;
    this.state = initial;
  }

  reset(): void {
    this.update(this.#initial);
  }

  protected update(changes: Partial<State>): void {
    runInAction(() => {
      this.state = { ...this.state, ...changes };
    });
  }
}
