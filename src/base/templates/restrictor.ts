import { isHeld, parseNumber } from "../numbers/numberFormat";
import { regex } from "../text/strings";
import { comparedAs } from "../values/valueOfType";

type Comparison = ":" | "<" | ">" | "<=" | ">=";
type Value = string | number | boolean | null;

/** One comparison of a document's value, or of its tags ("$tag"). */
export interface Condition {
  /** The data key without row indices. */
  k: string;
  v?: Value;
  /** Equality when absent. */
  symbol?: Comparison;
  negate?: boolean;
}

/** A restrictor as the server keeps it: a document must meet all conditions of one group. */
export interface Segments {
  segments: { data: Condition[] }[];
  /** False when a part of the text was no condition. */
  isValid?: boolean;
}

/** What fields are called: administrators write names, the server gets keys. */
type Schema = readonly { key: string; name?: string | null; type?: string; format?: string }[];

const SEPARATOR = /\s+(AND|OR)\s+/g;
/** A value in double quotes that ends its condition. AND and OR inside separate nothing. */
const QUOTED_VALUE = /^"[^"]*"(?=\s*$|\s+(?:AND|OR)\s)/;
/** Two conditions that are read as one, or one that waits for another: "a:1 and not b:2", "a:1 OR". */
const JOINED = /\s(?:and|or)(?:\s+(?:not\s+)?[\w.$-]+\s*[:<>].*)?\s*$/i;
/** The day so many days from now, or another field's value. */
const RESERVED = /^(?:NOW\([+-]?\d*\)|\{.+\})$/i;
const STORED_DAY = /^\d{4}-\d\d-\d\d/;
/** To somebody who writes decimal commas, this is a whole number. */
const LIKE_THOUSANDS = /^-?[1-9]\d{0,2}\.\d{3}$/;

/** Conditions on a document's data, between the text that administrators type and the server's form. */
export const Restrictor = {
  /** The text of a restrictor; nothing when there is none. */
  converter(restrictor: Partial<Segments> | null | undefined, schema?: Schema): string | undefined {
    const nameOf = (key: string) => {
      const name = schema?.find((row) => row.key === key)?.name;
      return schema && name && fieldOf(name, schema)?.key === key ? name : key; // several can be called so
    };
    return restrictor?.segments
      ?.map(({ data }) => data.map((condition) => writeCondition(condition, nameOf)).join(" AND "))
      .join(" OR\n");
  },

  /** The server's form of a text. What is no condition is left out and makes it invalid. */
  serializer(text: string, schema?: Schema): Segments & { isValid: boolean } {
    const read = splitText(text).map((group) => group.map((condition) => readCondition(condition, schema)));
    const segments = read
      .map((group) => ({ data: group.filter((condition) => condition !== undefined) }))
      .filter(({ data }) => data.length);
    return { segments, isValid: read.flat().every(Boolean) };
  },

  /** What is wrong with a text that somebody wants to save. An empty one restricts nothing. */
  check(text: string | undefined, schema?: Schema): string | undefined {
    if (!text?.trim()) return undefined;
    const conditions = splitText(text).flat();
    const joined = conditions.find((condition) => JOINED.test(condition.replace(/"[^"]*"/g, '""')));
    if (joined)
      return `Invalid filter. Write AND and OR in capitals, or the whole value in double quotes: ${joined.trim()}`;
    const unread = conditions.find((condition) => !readCondition(condition, schema));
    return unread === undefined ? undefined : `Invalid filter: ${unread.trim()}`;
  },
};

function writeCondition({ k, v, symbol = ":", negate }: Condition, nameOf: (key: string) => string): string {
  const text = String(v ?? null);
  const value = typeof v === "string" ? `"${v}"` : LIKE_THOUSANDS.test(text) ? `${text}0` : text;
  return `${negate ? "not " : ""}${nameOf(k)}${symbol}${value}`;
}

/** The texts of the conditions, group by group. */
function splitText(text: string): string[][] {
  const groups: string[][] = [[]];
  let rest = text.replace(/\r?\n|\r/g, " ");
  for (;;) {
    SEPARATOR.lastIndex = endOfQuotedValue(rest);
    const separator = SEPARATOR.exec(rest);
    groups[groups.length - 1].push(rest.slice(0, separator?.index));
    if (!separator) return groups;
    if (separator[1] === "OR") groups.push([]);
    rest = rest.slice(SEPARATOR.lastIndex);
  }
}

/** Where the first condition's value ends, if it stands in quotes; else 0. */
function endOfQuotedValue(text: string): number {
  const value = regex.dataCompareSyntax.exec(text)?.[4] ?? "";
  const quoted = QUOTED_VALUE.exec(value)?.[0].length;
  return quoted ? text.length - value.length + quoted : 0;
}

function readCondition(text: string, schema?: Schema): Condition | undefined {
  const [, not, name, symbol, value] = regex.dataCompareSyntax.exec(text) ?? [];
  if (!name || !value.trim() || (name === "$tag" && symbol !== ":")) return undefined;
  const field = schema ? fieldOf(name, schema) : { key: name };
  if (!field) return undefined;
  const v = readValue(value.trim(), field.type ?? (symbol === ":" ? undefined : "number"));
  const isDay =
    typeof v !== "string" || RESERVED.test(v) || STORED_DAY.test(`${comparedAs(v, "date", field)}`);
  if (field.type === "date" && !isDay) return undefined;
  return { k: field.key, v, symbol: symbol as Comparison, negate: Boolean(not) };
}

function fieldOf(name: string, schema: Schema): Schema[number] | undefined {
  return schema.find((row) => row.name === name) ?? schema.find((row) => row.key === name);
}

/** Where a number is expected, it may have the marks of the user: "1,5" is no text there. */
function readValue(text: string, type: string | undefined): Value {
  if (/^null$/i.test(text)) return null;
  if (/^(?:true|false)$/i.test(text)) return text.toLowerCase() === "true";
  const typed = type === "number" ? parseNumber(text) : undefined;
  const isPlain = type !== "date" && type !== "time" && Number.isFinite(Number(text)) && isHeld(text);
  return typed ?? (isPlain ? Number(text) : text.replaceAll('"', ""));
}
