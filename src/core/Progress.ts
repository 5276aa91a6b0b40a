import { actionBound, computed, observable } from "mobx";
import { open } from "../ui/screens";

/**
 * Counts what a long transfer reports, in a window with which the user can cancel it.
 * The window opens at the first report.
 */
export class Progress {
  @observable accessor max = 0;
  @observable accessor done = 0;
  @observable accessor cancelled = false;
  readonly #end = new AbortController();

  /** Aborted when the work has ended. */
  get ended(): AbortSignal {
    return this.#end.signal;
  }

  @computed get percent(): number {
    return this.max ? Math.round((100 * this.done) / this.max) : 0;
  }

  /** Takes a report of the transfer queue; false once the user has cancelled. */
  @actionBound
  update(report: "+" | "-"): boolean {
    if (!this.max && !this.ended.aborted) void open("vexo-progress", { progress: this });
    // An attempt that is repeated ends more often than it was asked for.
    if (report === "+" || this.done === this.max) this.max += 1;
    if (report === "-") this.done += 1;
    return !this.cancelled;
  }

  @actionBound
  cancel(): void {
    this.cancelled = true;
  }

  /** Closes the window. */
  close(): void {
    this.#end.abort();
  }
}
