/*
 * Filters and sorts flat rows in memory, without changing them. testFor builds one predicate out
 * of all filters, and sortRows returns the rows in the wanted order; neither needs the other. Both
 * read a field through valuesOf, so a name such as "items.qty" reaches the values under indexed
 * keys, and both look up the field's type to treat dates or ticks specially.
 */
import { withoutNoise } from "../../src/base/numbers/decimals.ts";
import { formatNumber, marksOf, parseNumber, plainNumber } from "../../src/base/numbers/numberFormat.ts";
import { compareValues } from "../../src/base/records/compareValues.ts";
import { searchable } from "../../src/base/text/searchFor.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { isEmpty } from "../../src/base/values/isEmpty.ts";
import { isObject } from "../../src/base/values/isObject.ts";
import type { DataViewColumn } from "../records/DataView.ts";
import type { RowFilter, RowOrder } from "../records/FormQuery.ts";
import type { Item } from "../records/Item.ts";
import type { Field } from "./Projection.ts";

type Column = Pick<DataViewColumn, "dataIndex" | "format">;
type Test = (value: unknown) => boolean;

const tests: Record<RowFilter["op"], (wanted: unknown, decimal: string) => Test> = {
  Like: (wanted, decimal) => (value) => {
    const text = typeof value === "number" ? plainNumber(value, decimal) : textOf(value);
    return searchable(text).includes(searchable(textOf(wanted)));
  },
  Lt: (wanted) => (value) => isOrdered(value, wanted),
  Gt: (wanted) => (value) => isOrdered(wanted, value),
  Eq: (wanted) => (value) => textOf(value) === textOf(wanted),
  Ne: (wanted) => (value) => textOf(value) !== textOf(wanted),
  "==": (wanted) => (value) => Boolean(value) === Boolean(wanted),
  In: (wanted) => {
    // The wanted value may be a single one or a list; all become texts, so 5 matches "5".
    const among = new Set([wanted].flat().map(textOf));
    return (value) => among.has(textOf(value));
  },
};

/**
 * Whether rows meet all filters. A field of a list meets a filter when one of its values does.
 * @param decimal The decimal separator of who reads the rows.
 */
export function testFor(
  filters: readonly RowFilter[],
  fields: readonly Field[],
  columns: readonly Column[] = [],
  decimal = ".",
): (row: Readonly<Item>) => boolean {
  const conditions = filters.map(({ field, op, value }) => {
    const isDate = fields.some(({ name, type }) => name === field && type === "date");
    const format = columns.find(({ dataIndex }) => dataIndex === field)?.format;
    const test = tests[op](value, decimal);
    // A date is cut to its first ten characters, so "2024-05-01T08:00" equals "2024-05-01". In
    // compares the whole text.
    const holds: Test =
      isDate && op !== "In"
        ? (moment) => test(textOf(moment).slice(0, 10))
        : (held) => test(held) || (op === "Eq" && shownNumber(held, format) === value);
    // One value suffices for Ne too: a list of "a" and "b" meets Ne "a" because of "b".
    return (row: Readonly<Item>) => valuesOf(row, field).some((value) => holds(withoutNoise(value)));
  });
  return (row) => conditions.every((isMet) => isMet(row));
}

/** A cell that shows 9.38 may hold 9.375. */
function shownNumber(value: unknown, format: string | undefined): number | undefined {
  if (typeof value !== "number" || !format) return undefined;
  return parseNumber(formatNumber(value, format), marksOf(format));
}

/**
 * Rows without a value come last in both directions, but who sees no tick reads "No". A field of a list counts with its first
 * value.
 */
export function sortRows<Row extends Readonly<Item>>(
  rows: Row[],
  sorting: readonly RowOrder[],
  fields: readonly Field[],
): Row[] {
  // Sorts by the last field first: since sorting is stable, ties keep that order and the first
  // field weighs most.
  return sorting.reduceRight((sorted, { field, order }) => {
    const sign = order === "descending" ? -1 : 1;
    const isTick = fields.some(({ name, type }) => name === field && type === "boolean");
    const keyOf = (row: Row) => {
      const [first] = valuesOf(row, field);
      return isTick ? Boolean(first) : first;
    };
    // The sign turns only pairs of present keys, so descending order leaves empty ones where
    // ascending puts them.
    return sorted
      .map((row) => ({ row, key: keyOf(row) }))
      .sort((a, b) => compareValues(a.key, b.key) * (isEmpty(a.key) || isEmpty(b.key) ? 1 : sign))
      .map(({ row }) => row);
  }, rows);
}

/** At least one value, if only a missing one. */
function valuesOf(row: Readonly<Item>, field: string): unknown[] {
  const keys = field.includes(".") ? Object.keys(row).filter((key) => removeKeyIndices(key) === field) : [];
  const values = (keys.length ? keys.map((key) => row[key]) : [row[field]]).flat();
  // Without this undefined, some() would have nothing to test, and a row lacking the field could
  // never meet Ne.
  return values.length ? values : [undefined];
}

function isOrdered(less: unknown, more: unknown): boolean {
  // Types must agree: the number 9 is neither below nor above the text "10". A missing value on
  // either side gives false.
  return (
    !isEmpty(less) && typeof less === typeof more && textOf(more) !== "" && compareValues(less, more) < 0
  );
}

/** A tag is known by its id. */
function textOf(value: unknown): string {
  // Whatever has no text becomes "", so Eq with "" finds missing values.
  if (isObject(value)) return textOf(value.tagId);
  return ["string", "number", "boolean"].includes(typeof value) ? String(value) : "";
}
