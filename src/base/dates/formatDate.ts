import dayjs from "dayjs";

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
  c: "YYYY-MM-DDTHH:mm:ssZ",
};

/** The date in local time, for example as "d M Y, H:i". What is no letter of a format stays. */
export function formatDate(date: Date, format: string): string {
  const day = dayjs(date);
  return Array.from(format, (letter) => (letter in tokens ? day.format(tokens[letter]) : letter)).join("");
}
