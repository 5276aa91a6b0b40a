import { optional, registerType, settings } from "../../../ui/Component";
import { FormButton } from "./FormButton";

type Action = "add" | "move" | "remove" | "photo";

const actionSettings = {
  /** The key of the repeated part or table whose rows the button is for, without row numbers. */
  destination: optional<string>(),
  /** Hidden while there are no rows. */
  hideEmpty: false,
  /** What the button has turned on is on. */
  pressed: optional<boolean>(),
};

/** Adds, moves or removes rows elsewhere on the page. What holds the rows takes it over, and does the work. */
export class ActionButton extends settings(actionSettings, FormButton) {
  get action(): Action {
    return this.type.replace("button", "") as Action;
  }
}

for (const type of ["addbutton", "movebutton", "removebutton"]) registerType(type, ActionButton);

declare module "../../../ui/components/types" {
  interface ComponentTypes {
    addbutton: typeof ActionButton;
    movebutton: typeof ActionButton;
    removebutton: typeof ActionButton;
  }
}
