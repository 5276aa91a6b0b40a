/** A file that is attached to a document or template, as these and the server hold it. */
export interface AttachmentEntry {
  /** None while its document is on this device only: the `fileId` stands for it then. */
  attachmentId?: string;
  fileId?: string;
  /** The company that it belongs to. */
  tenantId?: string;
  /** With its extension. */
  name?: string;
  /** The data keys of the fields that it belongs to. */
  keys?: string[];
  createdAt?: string;
  /** The user who uploaded it. */
  owner?: string;
  /** Set when it was deleted: it stays listed. */
  deletedAt?: string | null;
  deletedBy?: string | null;
  /** The partner company that it came from. */
  partnerId?: string | null;
  /** The document that it was attached to: this one, or one above it. */
  formId?: string;
  /** The user may neither delete it nor change where it is shown. */
  readOnly?: boolean;
  passToChildren?: boolean;
  passToPartners?: boolean;
  attachmentTypeId?: string | null;
  customValues?: Record<string, unknown>;
  [member: string]: unknown;
}
