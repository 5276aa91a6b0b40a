import type { Icon } from "../../../ui/icons";

/** What is known of a button by its type. */
export interface ButtonKind {
  readonly glyph: Icon;
  /** What the button does, where it shows no text. */
  readonly label: string;
  /** The event that a press emits: "click" unless given. */
  readonly event?: "printlabel" | "mergeform" | "invitepartner";
  /** The button changes nothing on its own page, so that it works in a document that is only read, too. */
  readonly worksReadOnly?: boolean;
}

export const buttonKinds: Readonly<Record<string, ButtonKind>> = {
  addbutton: { glyph: "plus", label: "Add" },
  movebutton: { glyph: "sort", label: "Move" },
  removebutton: { glyph: "minus", label: "Remove" },
  photobutton: { glyph: "camera", label: "Photo" },
  barcode: { glyph: "barcode", label: "Scan Barcode" },
  location: { glyph: "location-arrow", label: "Insert Location" },
  "vexo-formlink": { glyph: "arrow-up-right-from-square", label: "Open Link", worksReadOnly: true },
  shortcut: { glyph: "circle-chevron-right", label: "Go", worksReadOnly: true },
  attachmentbutton: { glyph: "paperclip", label: "Attachments", worksReadOnly: true },
  printlabel: { glyph: "print", label: "Print Label", event: "printlabel", worksReadOnly: true },
  mergeform: { glyph: "plus", label: "New Document", event: "mergeform", worksReadOnly: true },
  invitepartner: { glyph: "user-plus", label: "Invite Partner", event: "invitepartner", worksReadOnly: true },
  "vexo-colorbutton": { glyph: "palette", label: "Colour" },
};
