/** A choice as its list stores it. Empty members are left out. */
export interface StoredItem {
  id: string;
  /** The text. */
  t?: string;
  /** The short value that fields store in place of the text. */
  v?: string;
  /** The value by which fields narrow the list. */
  f?: string;
  /** Translations of the text by language. */
  tr?: Record<string, string>;
  /** Values of the list's custom fields. */
  cf?: Record<string, unknown>;
  items?: StoredItem[];
  [member: string]: unknown;
}
