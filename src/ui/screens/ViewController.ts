import { action, actionBound, observable, observableRef } from "mobx";
import { reportFailure } from "../../base/events/reportFailure";
import { ensureStoresLoaded, type Loadable } from "../../base/records/ensureStoresLoaded";
import { LoadMask } from "../windows/LoadMask";
import type { Alias, Answer, Inputs } from "./directory";
import { openScreen } from "./openWindows";

/**
 * The state that screens hand down to those within them. A model adds what it holds:
 * `declare module "../ui/screens/ViewController" { interface Inherited extends PortalModel {} }`.
 */
// biome-ignore lint/suspicious/noEmptyInterface: it is filled by declaration merging
export interface Inherited {}

export type AnyController = ViewController<unknown, unknown>;
export type Given<A extends Alias> = Inputs<A> extends undefined ? [] : [Inputs<A>];

/** Base of every screen's controller. It lives from the opening of the screen to its end, drawn or not. */
export abstract class ViewController<Taken = undefined, Result = undefined> {
  readonly #end = new AbortController();
  readonly mask = new LoadMask();
  /** What the screen was closed with. */
  answer: Result | undefined;
  /** What the screen was opened with. A kept screen gets new ones each time. */
  @observableRef accessor inputs: Taken;
  /** Closed: ended, or kept for the next time. */
  @observable accessor hidden = false;
  /** Counts the openings: a window that is opened while it is open comes to the front. */
  @observable accessor openings = 1;
  /** Closing only hides the screen. */
  kept = false;

  /** State that the screens within this one read and set, too. */
  readonly model: object = {};
  loadingText = "Loading...";
  savingText = "Saving...";

  /** The parent is the enclosing screen or the opener. What it opened ends with it. */
  constructor(
    inputs: Taken,
    readonly parent?: AnyController,
  ) {
    this.inputs = inputs;
    parent?.ended.addEventListener("abort", () => this.end(), { signal: this.ended });
  }

  /** Aborted when the screen ends: hand it to requests and listeners that must not outlive it. */
  get ended(): AbortSignal {
    return this.#end.signal;
  }

  /** Runs work when the screen ends. A failure is reported. */
  whenEnded(work: () => unknown): void {
    const run = async () => work();
    this.ended.addEventListener("abort", () => run().catch(reportFailure));
  }

  /** Opens a window above everything that is open. Resolves when it is gone, with what it was closed with. */
  open<A extends Alias>(alias: A, ...[inputs]: Given<A>): Promise<Answer<A> | undefined> {
    return openScreen(alias, inputs as Inputs<A>, this);
  }

  /** Whether something that was typed here would be lost with the page: the browser asks before it leaves. */
  hasUnsaved(): boolean {
    return false;
  }

  /** Override to refuse closing, after a question if need be. */
  async mayClose(): Promise<boolean> {
    return true;
  }

  /** Closes the screen with an answer, unless it refuses. */
  @actionBound
  async close(answer?: Result): Promise<void> {
    if (this.ended.aborted || !(await this.mayClose())) return;
    this.answer = answer;
    if (this.kept) this.#hide();
    else this.end();
  }

  /** Ends the screen without asking, also a kept one. */
  end(): void {
    this.#end.abort();
    this.#hide();
  }

  /** Shows a kept screen again, or brings an open one to the front. */
  @action
  reopen(inputs: Taken): void {
    this.inputs = inputs;
    this.answer = undefined;
    this.hidden = false;
    this.openings += 1;
  }

  @action
  #hide(): void {
    this.hidden = true;
  }

  /**
   * Masks this screen with a text, or with the usual one; "false" takes one mask away.
   * Wait for it before heavy work: the mask is painted then. It can lie over open windows, too.
   */
  async setLoading(text?: string | false, { overWindows = false } = {}): Promise<void> {
    if (text === false) return this.mask.remove();
    await this.mask.add(text ?? this.loadingText, overWindows);
  }

  /** Whether work goes on under the mask. */
  get isBusy(): boolean {
    return this.mask.text !== undefined;
  }

  /** Runs work under the mask and returns whether it succeeded. A failure is reported here, once. */
  async attempt(work: () => unknown, text?: string): Promise<boolean> {
    try {
      await this.underMask(work, text);
      return true;
    } catch (error) {
      reportFailure(error);
      return false;
    }
  }

  /** Runs one step of a longer action under the mask. The caller gets its result, or its failure. */
  underMask<T>(work: () => T | Promise<T>, text?: string, { overWindows = false } = {}): Promise<T> {
    return this.mask.during(work, text ?? this.loadingText, overWindows);
  }

  /**
   * Loads what the screen can't do without, side by side: collections that aren't loaded yet, and whatever the
   * functions fetch. The first failure ends the screen. Returns whether the screen is still there.
   */
  async loadOrClose(...needs: (Loadable | (() => Promise<unknown>))[]): Promise<boolean> {
    const load = () =>
      Promise.all(needs.map((need) => (typeof need === "function" ? need() : ensureStoresLoaded(need))));
    if (!(await this.attempt(load))) this.end();
    return !this.ended.aborted;
  }

  /** Reads a value that this screen, or else the nearest one around it, has in its model. */
  inherited<Name extends keyof Inherited>(name: Name): Inherited[Name] | undefined {
    return modelWith(name, this)?.[name] as Inherited[Name] | undefined;
  }

  /** Changes an inherited value where it is held. */
  setInherited<Name extends keyof Inherited>(name: Name, value: Inherited[Name]): void {
    const model = modelWith(name, this);
    if (!model) throw new Error(`No screen holds "${name}".`);
    model[name] = value;
  }
}

/** The model of the nearest screen that holds a value of this name. */
function modelWith(name: string, screen?: AnyController): Record<string, unknown> | undefined {
  if (!screen || name in screen.model) return screen?.model as Record<string, unknown> | undefined;
  return modelWith(name, screen.parent);
}
