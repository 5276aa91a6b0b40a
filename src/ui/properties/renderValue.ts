import { dateFormat } from "../../base/dates/dates";
import { formatDate } from "../../base/dates/formatDate";

/** A property's value as text. */
export function renderValue(value: unknown): string {
  if (value === undefined || value === null) return "";
  return value instanceof Date ? formatDate(value, dateFormat) : String(value);
}
