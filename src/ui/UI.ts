import { html, trusted } from "../base/text/html";
import { messageBox } from "./boxes/messageBox";
import { notice } from "./boxes/notice";
import type { ButtonLook } from "./buttons/Button";
import type { Icon } from "./icons";

/** The application's notices and questions. Messages are markup: write them with `html`, which encodes names. */
export const UI = {
  /** Shows a short message that goes by itself, with an icon in front. */
  ghostMsg(markup: string, glyph?: Icon): void {
    notice.show({ markup, glyph });
  },

  /** Shows a message that must not be missed, and stays until somebody closes it. Whoever is typing goes on. */
  keptMsg(markup: string): void {
    notice.show({ markup, stays: true });
  },

  async alert(title: string, message: string, glyph?: Icon): Promise<void> {
    await messageBox({ title, glyph, message, buttons: { ok: "OK" } });
  },

  /** Asks a question. True only for "Yes". */
  async confirm(title: string, message: string, yesCls: ButtonLook = "primary"): Promise<boolean> {
    const buttons = { no: "No", yes: "Yes" };
    const { button } = await messageBox({ title, message, buttons, buttonCls: { yes: yesCls } });
    return button === "yes";
  },

  /** Asks before something is removed or left. */
  confirmWarning(title: string, message: string): Promise<boolean> {
    return UI.confirm(title, message, "danger");
  },

  /** Asks before a window gives up what was changed in it. */
  confirmDiscard(): Promise<boolean> {
    return UI.confirmWarning("Discard changes", "Do you want to discard the unsaved changes?");
  },

  /** Asks before something is deleted that others depend on. True only for "Yes" with its name typed again. */
  async confirmByName(title: string, message: string, name: string | undefined): Promise<boolean> {
    const { button, text } = await messageBox({
      title,
      message,
      buttons: { no: "No", yes: "Yes" },
      input: "",
    });
    if (button === "yes" && text !== name) UI.ghostMsg("Name mismatch.");
    return button === "yes" && text === name;
  },

  /** A box with other buttons, without a close tool, or with a text to type. */
  messageBox,

  /** Tells a template's author that a component is set up wrongly. */
  templateConfigurationError(message: string, component: { keyName?: string; key?: string }): Promise<void> {
    const text = html`${trusted(message)}<br>Field: ${component.keyName} (${component.key})`;
    return UI.alert("Template configuration error", text);
  },
};
