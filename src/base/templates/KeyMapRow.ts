/** One value that documents of a template store. All of them together are the template's data schema. */
export interface KeyMapRow {
  /** The data key without row indices. */
  key: string;
  /** The same path in readable names; null when a part of it has none. */
  name: string | null;
  label?: string;
  /** "string", "number", "date", "time", "boolean", "file", "attachment", or a type that a list's field gives. */
  type: string;
  indexed: boolean;
  isProtectedData: boolean;
  export: boolean;
  /** How a date is shown: it tells how a text is meant that the field had before it was one for dates. */
  format?: string;
  /** The list that the value is chosen from. */
  listReference?: ListBinding;
  properties: DataFieldProperties;
}

export interface DataFieldProperties {
  autofill?: unknown;
  autofillPrefix?: unknown;
}

/** Ties a component to the list that it offers. */
export interface ListBinding {
  /** The component's `itemId`. */
  key: string;
  /** Which of the component's lists; none for its main one. */
  property?: string | null;
  listId: string;
  /** A list of the company, one of a data view, or a built-in table. */
  type: "user" | "dataview" | "default";
  /** The list's own fields are stored with the chosen item. */
  saveCustomFields?: boolean;
}

/** A field that a list adds to its items. */
export interface CustomField {
  name: string;
  type: string;
  /** An item without a value of its own takes its parent's. */
  passToChildren?: boolean;
}

/** Copies what is entered under one data key to others. */
export interface Repeater {
  from: string;
  to: string[];
}
