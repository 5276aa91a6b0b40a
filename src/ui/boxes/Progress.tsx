import { computed, observable } from "mobx";
import { Button } from "../buttons/Button";
import { showWindow } from "../screens/openWindows";
import { ViewController } from "../screens/ViewController";
import { view } from "../screens/view";
import { Window } from "../windows/Window";
import "./progress.css";

interface ProgressOptions {
  /** Breaks off what is under way. */
  onCancel?: () => void;
  /** Keeps the window back: for what mostly takes a moment, it would flash. */
  due?: Promise<unknown>;
}

/** The window of a long transfer: it counts what is reported, and lets the user cancel. */
export class Progress extends ViewController {
  @observable accessor max = 0;
  @observable accessor done = 0;
  /** How much has moved of what isn't done. */
  @observable accessor underWay = 0;
  @observable accessor cancelled = false;
  #onCancel?: () => void;

  /** Opens the window. Whoever does ends it, too. */
  static open(parent?: ViewController<unknown, unknown>, { onCancel, due }: ProgressOptions = {}): Progress {
    const progress = new Progress(undefined, parent);
    progress.#onCancel = onCancel;
    const show = () => void (progress.ended.aborted || showWindow(ProgressWindow, progress));
    if (due) void due.then(show);
    else show();
    return progress;
  }

  @computed get percent(): number {
    return this.max ? Math.round((100 * (this.done + this.underWay)) / this.max) : 0;
  }

  /**
   * Counts one more unit of work ("+"), a finished one ("-") or a part of one. Returns false once the user has
   * cancelled.
   */
  update(report: "+" | "-" | number): boolean | undefined {
    if (this.ended.aborted) return;
    if (typeof report === "number") {
      this.underWay += report;
      return !this.cancelled;
    }
    if (report === "+" || this.done >= this.max) this.max += 1;
    if (report === "-") this.done += 1;
    return !this.cancelled;
  }

  cancel = () => {
    this.cancelled = true;
    this.#onCancel?.();
  };
}

const ProgressWindow = view(Progress, (progress: Progress) => (
  <Window
    width={320}
    buttons={
      <Button
        fullWidth
        glyph={progress.cancelled ? "spinner" : "ban"}
        className={progress.cancelled ? "cancelled" : undefined}
        disabled={progress.cancelled}
        onClick={progress.cancel}
      >
        {progress.cancelled ? "Cancelled" : "Cancel"}
      </Button>
    }
  >
    <div className="progress" role="progressbar" aria-label="Progress" aria-valuenow={progress.percent}>
      <div className="progress-done" style={{ width: `${progress.percent}%` }} />
      <span>{progress.percent} %</span>
    </div>
  </Window>
));
