import dayjs from "dayjs";
import { momentOf, reader } from "./timeZone";

/** The letters of the application's date formats, and what the date library calls them. */
const tokens: Record<string, string> = {
  d: "DD",
  j: "D",
  D: "ddd",
  l: "dddd",
  m: "MM",
  n: "M",
  M: "MMM",
  F: "MMMM",
  Y: "YYYY",
  y: "YY",
  H: "HH",
  G: "H",
  h: "hh",
  g: "h",
  i: "mm",
  s: "ss",
  A: "A",
  a: "a",
};
const WITHOUT_ZONE = "YYYY-MM-DDTHH:mm:ss";

/** The date in the reader's time, for example as "d M Y, H:i"; "c" adds how far that is from UTC. What is no letter of a format stays. */
export function formatDate(date: Date, format: string): string {
  const day = dayjs(date);
  const written = (letter: string) => {
    if (letter === "c") return day.format(WITHOUT_ZONE) + offsetOf(day);
    return letter in tokens ? day.format(tokens[letter]) : letter;
  };
  return Array.from(format, written).join("");
}

/** Where a server writes for somebody in another time zone, the date has what their clock shows. */
function offsetOf(day: dayjs.Dayjs): string {
  const shown = day.format(WITHOUT_ZONE);
  if (!reader.timeZone || !day.isValid()) return day.format("Z");
  const minutes = Math.round((Date.parse(`${shown}Z`) - momentOf(shown)) / 60_000);
  const digits = [Math.abs(minutes) / 60, Math.abs(minutes) % 60].map((part) => String(Math.trunc(part)));
  return (minutes < 0 ? "-" : "+") + digits.map((part) => part.padStart(2, "0")).join(":");
}
