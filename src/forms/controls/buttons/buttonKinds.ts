import type { ComponentEvent } from "../../../ui/Component";

/** What is known of a button by its type. */
export interface ButtonKind {
  /** Its icon, as a code point. */
  readonly glyph: number;
  /** What it does, where it shows no text. */
  readonly label: string;
  /** What a press tells the form: "click" unless given. */
  readonly event?: ComponentEvent;
  /** It changes nothing on its own page, so that it works in a document that is only read, too. */
  readonly worksReadOnly?: boolean;
}

export const buttonKinds: Readonly<Record<string, ButtonKind>> = {
  addbutton: { glyph: 0xf067, label: "Add" },
  movebutton: { glyph: 0xf0dc, label: "Move" },
  removebutton: { glyph: 0xf068, label: "Remove" },
  photobutton: { glyph: 0xf030, label: "Photo" },
  barcode: { glyph: 0xf02a, label: "Scan Barcode" },
  location: { glyph: 0xf124, label: "Insert Location" },
  "vexo-formlink": { glyph: 0xf08e, label: "Open Link", worksReadOnly: true },
  shortcut: { glyph: 0xf138, label: "Go", worksReadOnly: true },
  attachmentbutton: { glyph: 0xf0c6, label: "Attachments", worksReadOnly: true },
  printlabel: { glyph: 0xf02f, label: "Print Label", event: "printlabel", worksReadOnly: true },
  mergeform: { glyph: 0xf067, label: "New Document", event: "mergeform", worksReadOnly: true },
  invitepartner: { glyph: 0xf234, label: "Invite Partner", event: "invitepartner", worksReadOnly: true },
  "vexo-colorbutton": { glyph: 0xf53f, label: "Colour" },
};
