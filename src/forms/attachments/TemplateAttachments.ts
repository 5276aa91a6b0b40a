/*
 * Stores and removes a template's attachments by requests to the server, and keeps the list in the
 * template in step with them. The list lives in the template itself, where the accessors read and
 * replace it. Uploading and removing wait for the server first, so a request that fails leaves the
 * list as it was.
 */
import { Request } from "../../core/requests/Request";
import type { AttachmentEntry } from "../../data/documents/AttachmentEntry";
import type { Template } from "../../data/templates/Template";
import type { Attachment } from "./Attachment";
import { AttachmentOwner, sendFiles, type UploadSettings } from "./AttachmentOwner";

/** The attachments of a template, which all its documents show. */
export class TemplateAttachments extends AttachmentOwner {
  constructor(readonly template: Template) {
    super();
  }

  async upload(files: readonly File[], { key }: UploadSettings): Promise<readonly AttachmentEntry[]> {
    // Of the settings, the field's key alone goes along.
    const entries = await sendFiles(this.#path, files, { key });
    this.add(entries);
    return entries;
  }

  async remove(attachment: Attachment): Promise<undefined> {
    await Request.delete(`${this.#path}${encodeURIComponent(attachment.attachmentId ?? "")}/`);
    this.drop(attachment);
  }

  addressOf({ attachmentId }: Attachment, inline?: true): Promise<string> {
    const url = `attachments/${encodeURIComponent(attachmentId ?? "")}/url/`;
    return Request.get({ url, params: { inline } });
  }

  protected get entries(): readonly AttachmentEntry[] {
    return this.template.attachments;
  }

  protected set entries(attachments: readonly AttachmentEntry[]) {
    // The copy keeps the template's list apart from the array that was passed in.
    this.template.set({ attachments: [...attachments] });
  }

  get #path(): string {
    return `template/${encodeURIComponent(this.template.templateId ?? "")}/attach/`;
  }
}
