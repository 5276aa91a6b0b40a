import { Request } from "../../core/requests/Request";
import type { AttachmentEntry } from "../../data/documents/AttachmentEntry";
import type { Attachment } from "./Attachment";

/** In milliseconds. */
const TIMEOUT = 230_000;

/** What new attachments start with. */
export interface UploadSettings {
  /** The data key of the field that they belong to. */
  key?: string;
  attachmentTypeId?: string;
  passToChildren?: boolean;
  passToPartners?: boolean;
}

/** The document or template that attachments belong to, here and on the server. */
export abstract class AttachmentOwner {
  abstract upload(files: readonly File[], settings: UploadSettings): Promise<readonly AttachmentEntry[]>;

  /** Returns what is left of the attachment; nothing when it is gone for good. */
  abstract remove(attachment: Attachment): Promise<AttachmentEntry | undefined>;

  /** Where the attachment's file can be fetched for a short time; `inline` to look at it, else to keep it. */
  abstract addressOf(attachment: Attachment, inline?: true): Promise<string>;

  protected abstract get entries(): readonly AttachmentEntry[];
  protected abstract set entries(entries: readonly AttachmentEntry[]);

  /** Takes over what the server knows of an attachment. */
  update(attachment: Attachment, changes: AttachmentEntry): void {
    this.entries = this.entries.map((entry) =>
      isEntryOf(entry, attachment) ? { ...entry, ...changes } : entry,
    );
  }

  /** One that is sent again after a lost answer may be among them already. */
  protected add(entries: readonly AttachmentEntry[]): void {
    const added = new Set(entries.flatMap(({ attachmentId }) => attachmentId || []));
    const others = this.entries.filter(({ attachmentId = "" }) => !added.has(attachmentId));
    this.entries = [...others, ...entries];
  }

  protected drop(attachment: Attachment): void {
    this.entries = this.entries.filter((entry) => !isEntryOf(entry, attachment));
  }
}

function isEntryOf(entry: AttachmentEntry, { attachmentId, fileId }: Attachment): boolean {
  return attachmentId ? entry.attachmentId === attachmentId : entry.fileId === fileId;
}

/** Uploads files to become attachments, and returns those as the server holds them. */
export function sendFiles(
  url: string,
  files: readonly File[],
  params: Record<string, unknown>,
): Promise<AttachmentEntry[]> {
  const rawData = new FormData();
  for (const file of files) rawData.append("files", file);
  return Request.post({ url, params, rawData, once: true, timeout: TIMEOUT, accepts: Array.isArray });
}
