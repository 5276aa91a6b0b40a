import { action, observable, observableRef, runInAction } from "mobx";

export type LoadState = "loading" | "loaded" | "failed";

/** One part of the layer's state. A change makes a new state: what was read before stays as it was. */
export class Slice<State extends object> {
  @observableRef accessor state: Readonly<State>;
  /** The newest load has failed. */
  @observable accessor hasFailed = false;
  /** How often it has been reset. */
  resets = 0;
  readonly #initial: Readonly<State>;
  #newestLoad: Promise<void> | undefined;

  constructor(initial: State) {
    this.#initial = initial;
    this.state = initial;
  }

  reset(): void {
    this.resets += 1;
    this.#newestLoad = undefined;
    this.#setFailed(false);
    this.update(this.#initial);
  }

  /** Keeps an answer, unless a later load or a reset has overtaken it. An overtaken load ends as the later one does. */
  load<T>(answer: Promise<T>, keep: (answer: T) => void): Promise<void> {
    const settle = (step: () => void) => (this.#newestLoad === load ? runInAction(step) : this.#newestLoad);
    const load: Promise<void> = answer.then(
      (value) => settle(() => keep(value)),
      (error) =>
        settle(() => {
          this.#setFailed(true);
          throw error;
        }),
    );
    this.#newestLoad = load;
    this.#setFailed(false);
    return load;
  }

  /** Resolves when the load under way has ended, however: its failure is for its own caller. */
  async whenSettled(): Promise<void> {
    await Promise.allSettled([this.#newestLoad]);
  }

  protected update(changes: Partial<State>): void {
    runInAction(() => {
      this.state = { ...this.state, ...changes };
    });
  }

  @action
  #setFailed(hasFailed: boolean): void {
    this.hasFailed = hasFailed;
  }
}
