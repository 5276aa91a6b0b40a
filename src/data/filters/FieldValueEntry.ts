/** A condition on an indexed field of one template: a value, or for dates and times a range with an open side. */
export interface FieldValueEntry {
  /** The field's label, else its name. */
  name?: string | null;
  key: string;
  type: string;
  /** Dates as "Y-m-d", times as "H:i". */
  value?: string | number | boolean | null;
  from?: string | null;
  to?: string | null;
}
