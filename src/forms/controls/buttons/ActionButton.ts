import { optional, registerType, settings } from "../../../ui/Component";
import { FormButton } from "./FormButton";

type Action = "add" | "move" | "remove" | "photo";

/** A repeated part or a table, as the buttons elsewhere on the page see it. */
export interface RowHolder {
  /** Whether its rows can be changed now: a rule can lock and unlock them at any time. */
  readonly mayChangeRows: boolean;
  readonly rowCount: number;
}

const actionSettings = {
  /** The key of the repeated part or table whose rows the button is for, without row numbers. */
  destination: optional<string>(),
  /** Hidden while there are no rows. */
  hideEmpty: false,
  /** What the button has turned on is on. */
  pressed: optional<boolean>(),
  /** What has taken the button over. */
  holder: optional<RowHolder>(),
};

/** Adds, moves or removes rows elsewhere on the page. What holds the rows takes it over, and does the work. */
export class ActionButton extends settings(actionSettings, FormButton) {
  get action(): Action {
    return this.type.replace("button", "") as Action;
  }

  /** There is nothing that it could do with the rows now: it isn't shown. */
  get isIdle(): boolean {
    const { holder } = this;
    if (!holder) return false;
    return this.readOnly || !holder.mayChangeRows || (this.hideEmpty && holder.rowCount === 0);
  }

  override get isInert(): boolean {
    return this.isIdle || super.isInert;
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
