import { observable } from "mobx";
import { Button, type ButtonLook } from "../buttons/Button";
import { Field } from "../fields/textFields";
import type { Icon } from "../icons";
import { Markup } from "../Markup";
import { openView, openWindows } from "../screens/openWindows";
import { ViewController } from "../screens/ViewController";
import { view } from "../screens/view";
import { Window } from "../windows/Window";

type BoxButton = "cancel" | "no" | "yes" | "ok";

export interface BoxSettings {
  title: string;
  /** Icon in front of the title. */
  glyph?: Icon;
  /** Markup: names in it are encoded by the caller. */
  message: string;
  /** The buttons that the box has, each with its text. They stand in the order Cancel, No, Yes, OK. */
  buttons: Partial<Record<BoxButton, string>>;
  buttonCls?: Partial<Record<BoxButton, ButtonLook>>;
  /** Only a button closes the box. */
  closable?: boolean;
  /** To agree gives up unsaved work, so Enter doesn't. */
  losesWork?: boolean;
  /** Asks for a text, which starts as this one. */
  input?: string;
  /** The text has several lines. */
  multiline?: boolean;
  width?: number;
}

/** Which button closed the box (none for the close tool and Escape), and the text at that moment. */
export interface BoxAnswer {
  button?: BoxButton;
  text: string;
}

const order: BoxButton[] = ["cancel", "no", "yes", "ok"];
const usualCls: Record<BoxButton, ButtonLook> = {
  cancel: "outlined",
  no: "outlined",
  yes: "danger",
  ok: "outlined",
};

class MessageBoxController extends ViewController<BoxSettings, BoxAnswer> {
  @observable accessor text = this.inputs.input ?? "";

  press = (button?: BoxButton) => this.close({ button, text: this.text });

  /** Enter in the text stands for the button that agrees. */
  agree = () => {
    const { buttons } = this.inputs;
    if (buttons.ok) this.press("ok");
    else if (buttons.yes) this.press("yes");
  };
}

const MessageBox = view(MessageBoxController, (box: MessageBoxController) => {
  const {
    title,
    glyph,
    message,
    buttons,
    buttonCls,
    closable = true,
    losesWork,
    input,
    multiline,
    width = 420,
  } = box.inputs;
  const looks = { ...usualCls, ...buttonCls };
  return (
    <Window
      title={title}
      icon={glyph}
      message={message && <Markup>{message}</Markup>}
      width={width}
      className="message-box"
      submitsOnEnter={input === undefined && !losesWork}
      onClose={closable ? () => box.press() : undefined}
      buttons={order
        .filter((id) => buttons[id] !== undefined)
        .map((id) => (
          <Button key={id} look={looks[id]} onClick={() => box.press(id)}>
            {buttons[id]}
          </Button>
        ))}
    >
      {input !== undefined && multiline && (
        <Field type="textarea" ariaLabel={title} autoFocus bind={[box, "text"]} growMin={160} growMax={320} />
      )}
      {input !== undefined && !multiline && (
        <Field
          type="textfield"
          ariaLabel={title}
          autoFocus
          bind={[box, "text"]}
          field={(field) => field.on("specialkey", (_, { key }) => key !== "Enter" || box.agree())}
        />
      )}
    </Window>
  );
});

/** Whether an open box says just this. */
export function isSaid(title: string, message: string): boolean {
  return openWindows.some(
    ({ controller: box }) =>
      box instanceof MessageBoxController && box.inputs.title === title && box.inputs.message === message,
  );
}

/** Shows a message box above everything, and returns how it was closed. */
export async function messageBox(settings: BoxSettings): Promise<BoxAnswer> {
  return (await openView(MessageBox, settings)) ?? { text: "" };
}
