import { UI } from "../UI";
import { ViewController } from "./ViewController";

/** Base of screens in which something is typed and saved later: they ask before they give up what is unsaved. */
export abstract class EditController<Taken = undefined, Result = undefined> extends ViewController<
  Taken,
  Result
> {
  override async mayClose(): Promise<boolean> {
    return !this.hasUnsaved() || UI.confirmDiscard();
  }
}
