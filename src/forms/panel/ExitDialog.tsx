/*
 * Asks in a small window what to do with unsaved changes, and closes with the word that belongs to
 * the button pressed.
 */
import { Button } from "../../ui/buttons/Button";
import { ViewController, view } from "../../ui/screens";
import { Window } from "../../ui/windows/Window";

/**
 * Closing the window itself gives undefined, so whoever opened it can tell staying from these
 * three ways to leave.
 */
type Choice = "submit" | "keep" | "discard";

/** Asks what is to become of changes that the server doesn't have. */
class ExitDialogController extends ViewController<undefined, Choice> {}

export default view(ExitDialogController, (dialog) => (
  <Window
    title="Unsaved Changes"
    message="What do you want to do?"
    width={280}
    className="exit-dialog"
    onClose={() => dialog.close()}
  >
    <Button glyph="upload" look="primary" onClick={() => dialog.close("submit")}>
      Submit
    </Button>
    <Button onClick={() => dialog.close("keep")}>Work Offline</Button>
    <Button glyph="trash" look="danger" onClick={() => dialog.close("discard")}>
      Discard
    </Button>
  </Window>
));
