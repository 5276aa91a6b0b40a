import { dateFormat } from "../../base/dates";
import { formatDate } from "../../base/formatDate";

/** A property's value as text. */
export function renderValue(value: unknown): string {
  if (value === undefined || value === null) return "";
  return value instanceof Date ? formatDate(value, dateFormat) : String(value);
}
