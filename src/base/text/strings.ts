import { memoize } from "../values/memoize";

const EMAIL_NAME = "[A-Za-z0-9!#$%&'*+/=?^_`{|}~-]+";
const DOMAIN_LABEL = "[A-Za-z0-9](?:[A-Za-z0-9-]{0,61}[A-Za-z0-9])?";

const DATA_KEY = "[A-Za-z][\\w-]*(?:\\.[A-Za-z_][\\w-]*)*";

const SIXTY = "(?:[0-5]?\\d|60)";
const MINUTES_SECONDS = `\\D${SIXTY}\\D${SIXTY}(?:\\.\\d+)?`;
const ZERO_MINUTES_SECONDS = "\\D00?\\D00?(?:\\.0+)?";

/** The patterns that several parts of the application share. */
export const regex = {
  /** Every line break, with or without a carriage return. */
  newline: /\r?\n/g,
  /** A whole text that is one part of a data key. */
  singleKey: /^[A-Za-z][A-Za-z0-9-]*$/,
  /** One comparison: "not", the key, the operator, the value. */
  dataCompareSyntax: new RegExp(`^\\s*(?:(not)\\s+)?(${DATA_KEY}|\\$tag)\\s*(<=|>=|[:<>])\\s*(.+)$`),
  /** The names in a formula that are followed by an opening parenthesis, which belongs to the match. */
  matchAllMethodNames: /\b(\w+\s*\()/g,
  /** Every row index with the dots around it. */
  matchAllIndices: /\.\d+\./g,
  endsWithKeyIndex: /\.\d+\.$/,
  email: new RegExp(
    `^(?=.{1,254}$)(?=.{1,64}@)${EMAIL_NAME}(?:\\.${EMAIL_NAME})*@${DOMAIN_LABEL}(?:\\.${DOMAIN_LABEL})*$`,
  ),
  latitude: /^[+-]?(?:90(?:\.0+)?|[1-8]?\d(?:\.\d+)?)$/,
  longitude: /^\s?[+-]?(?:180(?:\.0+)?|(?:1[0-7]\d|\d{1,2})(?:\.\d+)?)$/,
  /** Degrees, minutes, seconds and N or S, with one sign of any kind after each number. */
  latitudeDMS: new RegExp(`^(?:[0-8]?\\d${MINUTES_SECONDS}|90${ZERO_MINUTES_SECONDS})\\D[NS]$`, "i"),
  longitudeDMS: new RegExp(
    `^\\s*(?:(?:\\d{1,2}|1[0-7]\\d|0\\d\\d)${MINUTES_SECONDS}|180${ZERO_MINUTES_SECONDS})\\D[EW]$`,
    "i",
  ),
};

const ROW_INDEX = /^\d+$/;
const COMBINING_MARKS = /[\u0300-\u036f]/g;
const MOST_PATTERNS_KEPT = 20_000;

const nestedPattern = memoize((stem) => new RegExp(`^${stem}(?:$|[.-])`), MOST_PATTERNS_KEPT);

/** A text without accents, for searches; anything else comes back unchanged. */
export function replaceAccented<T>(value: T): T | string {
  if (typeof value !== "string") return value;
  return value.normalize("NFD").replace(COMBINING_MARKS, "");
}

/** A text as people compare it by sight: line breaks, no-break spaces and several blanks are one blank. */
export function withSingleBlanks(text: string): string {
  return text.replace(/\s+/g, " ").trim();
}

/** A text with "<br>" for each line break; anything else comes back unchanged. @public */
export function replaceNewLine<T>(value: T): T | string {
  if (typeof value !== "string") return value;
  return value.replace(regex.newline, "<br>");
}

/** The parts of a data key: row indices as numbers, empty parts as null. @public */
export function getNumberBasedKeyParts(key: string): (string | number | null)[] {
  return key.split(".").map((part) => {
    if (part === "") return null;
    return isRowIndex(part) ? Number(part) : part;
  });
}

/** The text with a capital first letter. */
export function capitalized(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}

/** The key, ready to stand inside a pattern. */
export function escapeKeyRegex(key: string): string {
  return key.replaceAll(".", "\\.");
}

/** The key as the template knows it: "items.3.qty" gives "items.qty". */
export function removeKeyIndices(key: string): string {
  return key.includes(".") ? key.replace(regex.matchAllIndices, ".") : key;
}

/**
 * A pattern for the data keys of a component and of all that is stored under it.
 * Without a key, the path is the whole key.
 */
export function getKeyRegexNested(path: string, key?: string | null): RegExp {
  return nestedPattern(nestedStem(path, key ?? null));
}

function nestedStem(path: string, key: string | null): string {
  if (key === null) return escapeKeyRegex(path);
  if (path === "" || regex.endsWithKeyIndex.test(path)) return escapeKeyRegex(path + key);
  return `${escapeKeyRegex(path)}\\d+\\.${escapeKeyRegex(key)}`;
}

/**
 * The target key in the row of the source key: "items.3.qty" and "items.price" give "items.3.price".
 * A result that ends with a row index is a key path and gets its last dot.
 */
export function transferKey(source: string, target: string): string {
  const parts = target.split(".");
  source.split(".").forEach((part, position) => {
    if (isRowIndex(part)) parts.splice(position, 0, part);
  });
  if (isRowIndex(parts[parts.length - 1])) parts.push("");
  return parts.join(".");
}

export function isRowIndex(part: string): boolean {
  return ROW_INDEX.test(part);
}

/** A text of several lines, as it reads where there is room for one. */
export function inOneLine(text: string): string {
  return text.replace(/\r\n?|\n/g, " ");
}
