import { rowsAround } from "../../base/entries/dataKeys";
import { namedPath } from "../../base/entries/rowNames";
import type { ChangedFrom } from "../../base/values/applyChange";
import { Request } from "../../core/requests/Request";
import type { AbstractForm } from "../../data/documents/AbstractForm";
import type { AttachmentEntry } from "../../data/documents/AttachmentEntry";
import { Form } from "../../data/documents/Form";
import { formPath } from "../../data/documents/formPath";
import { takeOver } from "../../data/documents/takeOver";
import type { Attachment } from "./Attachment";
import { AttachmentOwner, sendFiles, type UploadSettings } from "./AttachmentOwner";

/** The attachments of a document. Those of one that the server doesn't have wait there under their `fileId`. */
export class DocumentAttachments extends AttachmentOwner {
  constructor(readonly form: AbstractForm) {
    super();
  }

  get isPhantom(): boolean {
    return this.form instanceof Form && this.form.phantom;
  }

  /** Whoever sees them there knows the document with them, and can approve it. */
  async fetch(): Promise<readonly AttachmentEntry[]> {
    this.entries = await Request.get<AttachmentEntry[]>(this.#path());
    return this.entries;
  }

  async upload(files: readonly File[], settings: UploadSettings): Promise<readonly AttachmentEntry[]> {
    const phantom = this.isPhantom || undefined;
    const { key } = settings;
    const row = phantom ? undefined : this.#rowOf(key);
    const stored = await sendFiles(this.#path(), files, { ...settings, phantom, row });
    const entries = row && key ? stored.map((entry) => ({ ...entry, keys: [key] })) : stored;
    this.add(entries);
    return entries;
  }

  /** By name: in the server's document, the row of a data key can stand elsewhere. */
  #rowOf(key = ""): string | undefined {
    const path = this.form instanceof Form && rowsAround(key).at(-1);
    return path ? namedPath(this.form.rowNames, path) : undefined;
  }

  /** Which fields an attachment is tied to belongs to the user's edit, like their values: rows move in it. */
  tie(attachment: Attachment): void {
    this.update(attachment, { keys: attachment.keys });
    if (this.form instanceof Form) this.form.saveOnEdit();
  }

  /** Stores who sees an attachment, after a change. */
  async change(attachment: Attachment, changedFrom: ChangedFrom): Promise<void> {
    const changes = attachment.toStored(Object.keys(changedFrom));
    if (!this.isPhantom) {
      const jsonData = { ...attachment.toStored(), changedFrom };
      await Request.send("PUT", { url: this.#path(attachment.attachmentId), jsonData });
    }
    this.update(attachment, changes);
  }

  async remove(attachment: Attachment): Promise<AttachmentEntry | undefined> {
    if (this.isPhantom) {
      await Request.delete({ url: this.#path(attachment.fileId, "phantom"), mayBeGone: true });
      this.drop(attachment);
      return undefined;
    }
    const left = await Request.delete<AttachmentEntry>(this.#path(attachment.attachmentId));
    this.update(attachment, left);
    return left;
  }

  /** Those of the documents above a new one, or that it is to replace, are asked for there. */
  addressOf({ attachmentId, fileId, formId }: Attachment, inline?: true): Promise<string> {
    if (attachmentId)
      return Request.get({ url: formPath(formId, "attach", attachmentId, "url", ""), params: { inline } });
    const params = { inline, phantomFile: true, phantom: this.isPhantom || undefined };
    return Request.get({ url: this.#path(fileId, "url"), params });
  }

  protected get entries(): readonly AttachmentEntry[] {
    return this.form.attachments;
  }

  protected set entries(attachments: readonly AttachmentEntry[]) {
    takeOver(this.form, { attachments });
  }

  #path(...below: (string | undefined)[]): string {
    return formPath(this.form.formId, "attach", ...below.map((part) => part ?? ""), "");
  }
}
