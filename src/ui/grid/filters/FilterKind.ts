import type { Settings } from "../../Component";

/** A value that a column holds, and what it shows. */
export interface FilterOption {
  v: unknown;
  t: string;
}

/** One way in which a kind of filter compares, with the field in which the user says with what. */
export interface FilterOperator {
  label: string;
  xtype: string;
  /** Further settings of the field, which may offer the values that the column holds. */
  settings?: (optionsOf: () => readonly FilterOption[]) => Settings;
  /** The value of a cell comes with a way to get its text. */
  accepts: (value: unknown, wanted: unknown, textOf: () => string) => boolean;
  /** Setting this comparison takes the column's others back, and the other way round. */
  excludesOthers?: boolean;
}

/** How a column is filtered: its operators by name, as saved states and servers know them. */
export type FilterKind = Readonly<Record<string, FilterOperator>>;
