/*
 * Turns a property's value into the text of its cell when its settings bring no renderer.
 */
import { DATE_FORMAT } from "../../base/dates/dates";
import { formatDate } from "../../base/dates/formatDate";
import { plainNumber } from "../../base/numbers/numberFormat";

/** A property's value as text. */
export function renderValue(value: unknown): string {
  // String would show these as "null" and "undefined".
  if (value === undefined || value === null) return "";
  if (typeof value === "number") return plainNumber(value);
  return value instanceof Date ? formatDate(value, DATE_FORMAT) : String(value);
}
