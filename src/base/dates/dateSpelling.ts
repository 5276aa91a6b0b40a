import { dateOrder, parseDate } from "./dates";
import { formatDate } from "./formatDate";

/** Dates in figures that can mean two days. */
export const dayFirst: readonly string[] = ["j/n/Y", "j/n/y", "j-n-Y"];
export const monthFirst: readonly string[] = ["n/j/Y", "n/j/y", "n-j-Y"];

/**
 * Spells the dates of a pasted table. They are as typed, which means in the reader's order, unless one such as 13/04/2026
 * shows how 03/04/2026 is meant.
 */
export function dateSpelling(table: readonly string[], { isDayFirst } = dateOrder): (text: string) => string {
  const [own, other] = isDayFirst ? [dayFirst, monthFirst] : [monthFirst, dayFirst];
  const shows = (these: readonly string[], others: readonly string[]) =>
    table.some((text) => parseDate(text, ...these) && !parseDate(text, ...others));
  if (!shows(other, own) || shows(own, other)) return (text) => text;
  return (text) => {
    const date = parseDate(text, ...other);
    return date ? formatDate(date, "Y-m-d") : text;
  };
}
