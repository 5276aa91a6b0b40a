import type { Owned } from "./records.ts";

/** What is known of a file whose bytes lie in the folder "files" under its id. */
export interface StoredFile extends Owned {
  /** Ends with an extension, by which devices and people know the kind of file. */
  fileId: string;
  type: string;
  userId: string;
  /** A device sent it by itself, for a document or template that was to follow. */
  isLoose?: boolean;
}
