/** One value of a document under its data key. */
export interface DataEntry {
  k: string;
  v?: unknown;
}
