/*
 * Shows a `Progress` as a bar with a button to cancel. The button only sets a flag, which the
 * transfer learns from its next `update`; the window stays until `Progress.close` is called.
 */
import { LinearProgress } from "@mui/material";
import { Button } from "../ui/buttons/Button";
import { type AnyController, ViewController, view } from "../ui/screens";
import { Window } from "../ui/windows/Window";
import type { Progress } from "./Progress";
import "./progress.css";

const cancelGlyph = 0xf05e;
const busyGlyph = 0xf110;

class ProgressController extends ViewController<{ progress: Progress }> {
  readonly progress = this.inputs.progress;

  constructor(inputs: { progress: Progress }, parent?: AnyController) {
    super(inputs, parent);
    const { ended } = this.progress;
    // Two signals meet here: the work's end closes the window, and the window's own end removes
    // this listener.
    ended.addEventListener("abort", () => this.end(), { signal: this.ended });
    // A signal that is already aborted sends no event, so work that ended before the window was
    // built is caught here.
    if (ended.aborted) this.end();
  }
}

export default view(ProgressController, ({ progress }: ProgressController) => (
  <Window
    width={352}
    className={progress.cancelled ? "progress cancelled" : "progress"}
    buttons={
      <Button
        fullWidth
        glyph={progress.cancelled ? busyGlyph : cancelGlyph}
        disabled={progress.cancelled}
        onClick={progress.cancel}
      >
        {progress.cancelled ? "Cancelled" : "Cancel"}
      </Button>
    }
  >
    <div className="progress-bar">
      <LinearProgress variant="determinate" value={progress.percent} aria-label="Progress" />
      <span>{progress.percent} %</span>
    </div>
  </Window>
));
