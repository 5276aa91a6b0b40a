/*
 * Holds the usual column filters as tables of operators. Each `accepts` gets a cell's value, the
 * wanted value and a way to get the cell's text. `ColumnFilters` shows a record only when all
 * operators set for the column accept it, so `lt` and `gt` together make a range, while `eq` takes
 * both back. Numbers, days and times each have a wrapper that turns down cells of another kind
 * before the test runs.
 */
import { isSameDay, readDate, startOfDay } from "../../../base/dates/dates";
import { withoutNoise } from "../../../base/numbers/decimals";
import { marksOf, parseNumber, shownText } from "../../../base/numbers/numberFormat";
import { searchable } from "../../../base/text/searchFor";
import { comparedIn, partsOf } from "./cellParts";
import type { FilterKind } from "./FilterKind";

/** A formula's 0.30000000000000004 is shown, and found, as 0.3. */
const comparesNumbers =
  (test: (value: number, wanted: number) => boolean) => (value: unknown, wanted: unknown) =>
    typeof value === "number" && test(withoutNoise(value), Number(wanted));

const isSameNumber = comparesNumbers((value, wanted) => value === wanted);

/**
 * Both sides are cut to the start of their day: a cell of 5 May 14:30 is neither before nor after
 * 5 May. A side that can't be read as a date meets no test.
 */
const comparesDays = (test: (value: Date, wanted: Date) => boolean) => (value: unknown, wanted: unknown) => {
  const [date, limit] = [readDate(value), readDate(wanted)];
  return Boolean(date && limit && test(startOfDay(date), startOfDay(limit)));
};

const plain = (value: unknown) => searchable(String(value ?? ""));

const yesOrNo = [
  { v: true, t: "Yes" },
  { v: false, t: "No" },
];

const string: FilterKind = {
  like: {
    label: "Contains",
    xtype: "textfield",
    // Works from the value alone, unlike `like` in `list`, which searches the text that the column
    // shows.
    accepts: (value, wanted) => plain(shownText(value)).includes(plain(wanted)),
  },
};

/** A cell may hold more decimals than a number field keeps by itself. */
const exactNumber = { xtype: "numberfield", settings: () => ({ decimalPrecision: 12, isCompared: true }) };

/** The format is that of the column's cells, which are read with its marks. */
export function numberFilter(format?: string): FilterKind {
  const marks = format ? marksOf(format) : undefined;
  // `lt` and `gt` compare what the cell holds, not what it shows: 9.375 shown as 9.38 is less than
  // 9.38, and equal to it as well.
  return {
    lt: { label: "Less than", ...exactNumber, accepts: comparesNumbers((value, limit) => value < limit) },
    gt: { label: "More than", ...exactNumber, accepts: comparesNumbers((value, limit) => value > limit) },
    eq: {
      label: "Equal to",
      ...exactNumber,
      // A cell that shows 9.38 may hold 9.375.
      accepts: (value, wanted, textOf) =>
        isSameNumber(value, wanted) || parseNumber(textOf(), marks) === Number(wanted),
      excludesOthers: true,
    },
  };
}

const date: FilterKind = {
  lt: { label: "Before", xtype: "datefield", accepts: comparesDays((value, limit) => value < limit) },
  gt: { label: "After", xtype: "datefield", accepts: comparesDays((value, limit) => value > limit) },
  eq: { label: "On", xtype: "datefield", accepts: comparesDays(isSameDay), excludesOthers: true },
};

const boolean: FilterKind = {
  eq: {
    label: "Is",
    xtype: "combo",
    settings: () => ({ items: yesOrNo, valueField: "v", editable: false, forceSelection: true }),
    // An empty cell counts as No. The wanted value must be a real boolean, as `yesOrNo` gives it:
    // the text "true" would match nothing.
    accepts: (value, wanted) => Boolean(value) === wanted,
  },
};

/** Times are texts such as "09:30", which compare as times do. */
const comparesTimes =
  (test: (value: string, wanted: string) => boolean) => (value: unknown, wanted: unknown) =>
    typeof value === "string" && value !== "" && test(value, String(wanted));

/** Its fields show times as the column does. */
export function timeFilter(format?: string): FilterKind {
  const field = { xtype: "timefield", settings: () => (format ? { format } : {}) };
  return {
    lt: { label: "Before", ...field, accepts: comparesTimes((value, limit) => value < limit) },
    gt: { label: "After", ...field, accepts: comparesTimes((value, limit) => value > limit) },
    eq: {
      label: "On",
      ...field,
      accepts: comparesTimes((value, wanted) => value === wanted),
      excludesOthers: true,
    },
  };
}

const list: FilterKind = {
  like: {
    label: "Like",
    xtype: "textfield",
    // An empty cell arrives here as the text of `BLANK`, so it can be found by typing that.
    accepts: (_value, wanted, textOf) => plain(textOf()).includes(plain(wanted)),
  },
  in: {
    label: "In",
    xtype: "tagfield",
    settings: (optionsOf) => ({ items: optionsOf(), valueField: "v", forceSelection: true }),
    // `comparedIn` also makes the values that `optionsOf` offers, so both sides must keep using
    // it. A cell with [1, 2] passes when 1 or 2 is chosen.
    accepts: (value, wanted) =>
      Array.isArray(wanted) && partsOf(value).some((part) => wanted.includes(comparedIn(part))),
  },
};

/** The usual filters. A column names one of them, or brings its own. */
export const filterKinds = { string, number: numberFilter(), date, time: timeFilter(), boolean, list };
