import { clock } from "../../src/base/dates/clock.ts";
import { formatDate } from "../../src/base/dates/formatDate.ts";

/** A date counted from today, so that the examples never look old; or some months after such a date. */
export function day(offset: number, months = 0): string {
  const date = new Date(clock.now());
  date.setDate(date.getDate() + offset);
  date.setMonth(date.getMonth() + months);
  return formatDate(date, "Y-m-d");
}
