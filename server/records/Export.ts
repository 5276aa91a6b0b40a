import type { Owned } from "./records.ts";

/** A file that a user has ordered. */
export interface ExportJob extends Owned {
  exportId: string;
  userId: string;
  kind: string;
  /** What was asked for: a restarted server begins again from it. */
  order: unknown;
  name: string;
  expiry: number;
  /** Set while the file is being written: what has ended a server isn't begun again. */
  isBegun?: boolean;
  /** The finished file, or else why there will be none. */
  fileId?: string;
  /** In bytes. */
  size?: number;
  failure?: string;
}

/** Remembers for a while that a mail has gone out, in case its request comes again. */
export interface SentMail extends Owned {
  creationKey: string;
  expiry: number;
}

/** A company's own choice of columns for the documents of a template. */
export interface ExcelTemplate extends Owned {
  fileName: string;
  templateId?: string;
  /** "forms" for documents; the others are for workflows. */
  category?: string;
  columns?: { key: string; text: string }[];
}
