import { parseDate, readDate } from "./dates";
import { formatDate } from "./formatDate";

/** How times are stored: texts in this form compare as times do. */
export const STORED_TIME = "H:i";
const readable = [STORED_TIME, "G:i", "Gi", "G.i", "G:i:s", "G", "g:i A", "g:iA", "g:i:s A", "g A", "gA"];

/** The time of day in a text, in the given form or any usual one, or in a date; nothing when there is none. */
export function readTime(given: unknown, format = STORED_TIME): string | undefined {
  const time =
    typeof given === "string" ? (parseDate(given, format, ...readable) ?? readDate(given)) : readDate(given);
  return time && formatDate(time, STORED_TIME);
}
