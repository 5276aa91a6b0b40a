/** One value of a document under its data key. */
export interface DataEntry {
  k: string;
  v?: unknown;
  /**
   * The template has filled the field in by itself, and nobody has entered anything else since. What it has filled in "ahead"
   * stands for the name or day of whoever first fills in the document.
   */
  filledIn?: boolean | "ahead";
}

/** Whether an entry only says that its field was emptied, which its template or the field itself would fill again. */
export function isCleared({ v }: DataEntry): boolean {
  return v === "";
}
