import { derived, flag, list, map, text, value } from "../../base/records/fields";
import { record } from "../../base/records/record";
import type { ChangedFrom } from "../../base/values/applyChange";
import { Account } from "../../core/session/Account";
import type { AttachmentEntry } from "../../data/documents/AttachmentEntry";
import { gatherCustomValues, spreadCustomValues } from "../customFields/customValues";

/** Known in the window only. */
const local = { readOnly: true };

/**
 * A row in the window of attachments: the entry of a document or template, and what is true of it there. Each custom
 * value is a member of its own, too, while it is edited.
 */
export class Attachment extends record(
  {
    attachmentId: text(),
    fileId: text(),
    tenantId: text(),
    name: text(""),
    keys: list<string>(),
    createdAt: text(),
    owner: text(),
    deletedAt: value<string | null>(),
    deletedBy: value<string | null>(),
    partnerId: value<string | null>(),
    formId: text(),
    readOnly: flag(false),
    passToChildren: flag(false),
    passToPartners: flag(false),
    attachmentTypeId: value<string | null>(),
    customValues: map(),

    /** Whether the file is attached to the document or to its template. */
    type: value<"form" | "template">("form", local),
    /** The attachment belongs to the field that the window is for; always true without one. */
    selected: flag(true, local),
    /** Uploaded while the window is open. */
    isNew: flag(false, local),
    /** The document that the window is for. */
    startFormId: text(undefined, local),
    /** Groups stand in the order of the digits; what follows the bar is shown. */
    groupBy: derived(groupOf),
  },
  { id: "attachmentId", undeclared: "keep" },
) {
  constructor(entry: AttachmentEntry & Partial<WindowFacts> = {}) {
    super({ ...entry, ...spreadCustomValues(entry.customValues) });
  }

  /** Attached to the window's document itself, not to one above it. */
  get isOwn(): boolean {
    return this.type === "form" && this.formId === this.startFormId;
  }

  /** Whether the user decides who sees it and which fields it belongs to. */
  get isOpenToChanges(): boolean {
    return this.type === "form" && !this.readOnly && !this.deletedAt;
  }

  /** The custom values as they are in the row now. */
  get editedValues(): Record<string, unknown> {
    return this.attachmentTypeId ? gatherCustomValues(this.getData()) : {};
  }

  /** Another type has other custom fields. */
  changeType(attachmentTypeId: string | null): void {
    const names = Object.keys(spreadCustomValues(this.editedValues));
    const emptied = Object.fromEntries(names.map((name) => [name, undefined]));
    this.set({ ...emptied, attachmentTypeId }, "edit");
  }

  /**
   * What the user has just changed, as it was before. It counts as saved from now on, so that each change goes to the
   * server by itself. Whoever fails to send it loads this again.
   */
  takeChange(): ChangedFrom {
    const before = this.storedBefore();
    this.commit();
    return before;
  }
}

interface WindowFacts {
  type: "form" | "template";
  selected: boolean;
  isNew: boolean;
  startFormId: string | undefined;
}

interface Place {
  type: string;
  formId?: string;
  startFormId?: string;
  tenantId?: string;
}

function groupOf({ type, formId, startFormId, tenantId }: Place): string {
  if (type === "template") return "4|Static";
  if (formId === startFormId) return "1|On this document";
  return tenantId === Account.getUser()?.tenantId ? "2|On parent documents" : "3|From partner";
}
