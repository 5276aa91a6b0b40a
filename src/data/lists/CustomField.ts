/** A value that a company adds to the items of a list, or to attachments of a type. */
export interface CustomField {
  /** The field's key in the item's `cf`. */
  name: string;
  displayName?: string;
  type: "string" | "number" | "date";
  /** Shown texts by stored value; when there are any, no other value is allowed. */
  options?: Record<string, string>;
  isMultiline?: boolean;
  /** Column width in pixels. */
  width?: number;
  required?: boolean;
  /** An item without a value of its own takes its parent's. */
  passToChildren?: boolean;
  /** The levels of the tree, from 1, where the field applies; all when empty. */
  limitToLevels?: number[];
}
