import { flag, list, text, value } from "../../base/records/fields";
import { readRecord } from "../../base/records/readRecord";
import { record } from "../../base/records/record";
import { apiStorage } from "../apiStorage";
import { AbstractForm } from "../documents/AbstractForm";
import { templateIconOf } from "../templates/findTemplate";

const fromServer = { readOnly: true };

/** A document as the server lists it. */
export class FormIO extends record(
  {
    formId: text(undefined, fromServer),
    templateName: text(undefined, fromServer),
    /** When the server's template was last changed: this device may have an older one. */
    templateChange: text(undefined, fromServer),
    /** The user who holds the document for editing. */
    lockedBy: text(undefined, fromServer),
    /** The user may say who else has access, and share the document with partners. */
    permissible: flag(undefined, fromServer),
    /** Partners keep the documents of others. */
    deletable: flag(true, fromServer),
    /** Users who were given access. */
    permitted: list<string>(fromServer),
    watching: flag(undefined, fromServer),
    /** An address. */
    thumbnail: text(undefined, fromServer),
    /** The documents that it was created from. */
    parents: list(),
    /** Related documents, as they came. The tree that shows them has a record for each. */
    children: value<readonly object[]>(undefined, fromServer),
    /** Of a document that was just sent: what isn't stored as it was sent, and why, a line each. */
    remarks: list<string>(fromServer),
    /** Of one that was just sent, too: a line for each document that it was to replace and hasn't. */
    staying: list<string>(fromServer),
    /** There are related documents. */
    hasTree: flag(false, fromServer),
    /** No document lies below this one. Worked out unless it has been said. */
    leaf: value<boolean | undefined>(undefined, fromServer),
    /** The document is listed among others that show thumbnails. */
    thumbnailVisible: flag(false, fromServer),
  },
  { readsLate: true }, // a search brings up to 10,000, of which few are ever drawn
  AbstractForm,
) {
  /** Reads one document as the server would list it. */
  static load(formId: string): Promise<FormIO> {
    return readRecord(FormIO, apiStorage<FormIO>("form/"), { id: formId });
  }

  /** The code point of its template's icon, or of the one that stands in for it. */
  get faIconUnicode(): string {
    return templateIconOf(this);
  }

  override get(name: string): unknown {
    const known = super.get(name);
    return name === "leaf" && typeof known !== "boolean" ? this.#hasNothingBelow : known;
  }

  get #hasNothingBelow(): boolean {
    return this.children ? this.children.length === 0 : !this.hasTree;
  }
}
