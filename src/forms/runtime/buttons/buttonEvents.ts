import type { Component } from "../../../ui/Component";
import type { FormEvents } from "../events";
import { onMergeForm } from "./onMergeForm";
import { onPrintLabel } from "./onPrintLabel";
import { openLink } from "./openLink";
import { registerButton } from "./registerButton";
import { paintShortcut, takeShortcut } from "./takeShortcut";

const rowButton = { afterrender: registerButton };

/**
 * Buttons that lead to other places of the form, to other documents or windows, and those for the rows of another part. A button in the row of a
 * table has that row's key path, as a button in any other row has.
 */
export const buttonEvents: FormEvents = {
  "vexo-formlink": { click: openLink },
  shortcut: {
    afterrender: (form, button: Component) => paintShortcut(form, button),
    click: (form, button: Component) => takeShortcut(form, button),
  },
  shortcutcol: {
    buttonrender: (form, column: Component, button: Component) => paintShortcut(form, button, column),
    buttonclick: (form, column: Component, button: Component) => takeShortcut(form, button, column),
  },
  mergeform: { mergeform: onMergeForm },
  invitepartner: {
    invitepartner(form) {
      if (form.mode !== "design") void form.panel?.open("vexo-invite-partner", {});
    },
  },
  printlabel: { printlabel: onPrintLabel },
  addbutton: rowButton,
  movebutton: rowButton,
  removebutton: rowButton,
  photobutton: rowButton,
};
