import { dateOrder, parseDate } from "./dates";
import { formatDate } from "./formatDate";

const dayFirst = ["j/n/Y", "j/n/y", "j-n-Y"];
const monthFirst = ["n/j/Y", "n/j/y", "n-j-Y"];

/**
 * Spells the dates of a pasted table. They are as typed, which means in the reader's order, unless one such as 13/04/2026
 * shows how 03/04/2026 is meant.
 */
export function dateSpelling(table: readonly string[]): (text: string) => string {
  const [own, other] = dateOrder.isDayFirst ? [dayFirst, monthFirst] : [monthFirst, dayFirst];
  const shows = (these: string[], others: string[]) =>
    table.some((text) => parseDate(text, ...these) && !parseDate(text, ...others));
  if (!shows(other, own) || shows(own, other)) return (text) => text;
  return (text) => {
    const date = parseDate(text, ...other);
    return date ? formatDate(date, "Y-m-d") : text;
  };
}
