import { DATE_FORMAT, readDate } from "../dates/dates";
import { formatDate } from "../dates/formatDate";
import { formatNumber, shownText } from "../numbers/numberFormat";

/** A value in words, as a column shows it that holds values of this type. */
export function textOfType(value: unknown, type: string | undefined, format?: string): string {
  if (type === "boolean") return value === undefined ? "" : value ? "Yes" : "No";
  if (type === "number" && typeof value === "number" && format) return formatNumber(value, format);
  const date = type === "date" ? readDate(value) : undefined;
  return date ? formatDate(date, format || DATE_FORMAT) : shownText(value);
}

/** Several texts in one cell. Commas can be part of them: "2,5; 10". */
export function sideBySide(texts: readonly string[]): string {
  return texts.join(texts.some((text) => text.includes(",")) ? "; " : ", ");
}
