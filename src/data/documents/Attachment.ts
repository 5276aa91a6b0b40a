/** A file attached to a document, as far as the document itself needs to know it. */
export interface Attachment {
  /** The data keys that it is filed under. */
  keys?: string[];
  /** Set when it was deleted. */
  deletedAt?: string | null;
  [member: string]: unknown;
}
