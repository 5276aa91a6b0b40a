import type { ClosedForm } from "../../src/base/calculation/ClosedForm.ts";
import { readMeasurements, type StoredRow } from "../../src/base/calculation/readRows.ts";
import { sumOf } from "../../src/base/numbers/decimals.ts";
import { fractionText } from "../../src/base/numbers/fractions.ts";
import { plainNumber } from "../../src/base/numbers/numberFormat.ts";
import { showNumber } from "../../src/base/numbers/shownNumbers.ts";
import { compareValues } from "../../src/base/records/compareValues.ts";
import { NOT_DETECTED, USUAL_SIGN } from "../../src/base/templates/controlTypes.ts";
import { type NamedRow, nameEntries } from "../../src/base/templates/nameEntries.ts";
import type { PageComponent } from "../../src/base/templates/PageComponent.ts";
import type { PrintedTable } from "./outlineOf.ts";
import { wholeRows } from "./PageReader.ts";

/** A column that says what is measured: its head, what a row has in it, and what the last row has that adds them up. */
type Column = [head: string, textIn: (row: StoredRow, position: number) => string, total?: string];

interface Layout {
  /** The member of a row that lists its sizes, samples or items. */
  items: string;
  /** The member by which the screen groups the rows. */
  group?: string;
  columns: Column[];
  /** What a row has for one of them. */
  entryText(entry: StoredRow): string;
  /** What the last row has for one of them, if there is one. */
  sum?(entries: readonly StoredRow[]): string;
}

/**
 * A table whose columns are the sizes, samples or items that are measured: each has one column on paper.
 * @param values as people read them, by data key: what is measured can be chosen from a list
 */
export function measurementsOf(
  form: ClosedForm,
  table: PageComponent,
  dataKey: string,
  values: ReadonlyMap<string, unknown>,
): PrintedTable {
  const layout = layouts[table.xtype](table, form.document.getValue(`${dataKey}-format`) ?? table.format);
  const stored = readMeasurements(form, dataKey);
  const positions = wholeRows(Math.max(1, stored.length), Object.keys(stored).map(Number));
  const { rows: named, names } = nameEntries(
    positions.map((position) => ({ ...stored[position], mp: values.get(`${dataKey}.${position}.mp`) })),
    layout.items,
  ) ?? { rows: [], names: [] };
  const { group } = layout;
  const rows = group
    ? [...named].sort((one, other) => compareValues(one.row[group], other.row[group]))
    : named;
  const entryOf = ({ entries }: NamedRow, name: string): StoredRow =>
    entries.find(([own]) => own === name)?.[1] ?? {};
  const texts = rows.map((each, position) => [
    ...layout.columns.map(([, textIn]) => textIn(each.row, position)),
    ...names.map((name) => layout.entryText(entryOf(each, name))),
  ]);
  const { sum } = layout;
  const sums = names.map((name) => sum?.(rows.map((row) => entryOf(row, name))) ?? "");
  return {
    heads: [...layout.columns.map(([head]) => head), ...names.map((name) => name.replace(" | ", "\n"))],
    rows: texts,
    totals:
      sum && names.length > 0 ? [...layout.columns.map(([, , total = ""]) => total), ...sums] : undefined,
    leading: layout.columns.length,
    isMeasured: table.xtype === "measurementtable",
  };
}

const member =
  (name: string, textOf: (value: unknown) => string = plain): Column[1] =>
  (row) =>
    textOf(row[name]);

/** Limits can be very small. */
const amount = (value: unknown) => showNumber(value, "0.0##########");
const limit = (value: unknown) => amount(value) || "None";
const place: Column = ["#", (_, position) => String(position + 1)];

const layouts: Record<string, (table: PageComponent, format: unknown) => Layout> = {
  matrixtable: ({ labelHeader }) => ({
    items: "items",
    columns: [place, [plain(labelHeader), member("label")]],
    entryText: ({ _ }) => showNumber(_, "0,000.##"),
  }),

  measurementtable({ singleTolerance }, format) {
    const measure = (value: unknown) =>
      format === "imperial" && typeof value === "number"
        ? fractionText(value).replace(" ", "\u00a0") // 18 1/2 in two lines reads as 18
        : showNumber(value, "0.0#");
    const tolerances: Column[] = singleTolerance
      ? [["Tol. ±", member("uppTol", measure)]]
      : [
          ["Tolerance -", member("lowTol", measure)],
          ["Tolerance +", member("uppTol", measure)],
        ];
    return {
      items: "sizes",
      columns: [["#", member("pos")], ["Measurement Point", member("mp")], ...tolerances],
      entryText({ spec, measurements }) {
        // A piece that wasn't measured keeps its place.
        const values = Array.isArray(measurements) ? Array.from(measurements) : [];
        const measured = values.map((each) => measure(each?._) || "—");
        return [measure(spec) && `Spec\u00a0${measure(spec)}`, measured.join("; ")]
          .filter(Boolean)
          .join("\n");
      },
    };
  },

  chemicaltesttable({ limitPerValue, mdlWidth, summary }) {
    const found = ({ _ }: StoredRow) =>
      _ === NOT_DETECTED ? "ND" : typeof _ === "number" ? plainNumber(_) : "—";
    return {
      items: "samples",
      group: "method",
      columns: [
        place,
        ["CASRN", member("cas")],
        ["Parameter", member("parameter"), "Sum"],
        ["Test Method", member("method")],
        ["Unit", member("unit")],
        ...(mdlWidth === 0 ? [] : [["MDL", member("mdl", amount)] satisfies Column]),
        ["Sign", ({ sign }) => plain(sign) || USUAL_SIGN],
        ...(limitPerValue ? [] : [["Limit", member("limit", limit)] satisfies Column]),
      ],
      entryText: (entry) => (limitPerValue ? `Limit ${limit(entry.limit)}\n${found(entry)}` : found(entry)),
      sum: summary
        ? (entries) => {
            const amounts = entries.flatMap(({ _ }) =>
              typeof _ === "number" && _ !== NOT_DETECTED ? _ : [],
            );
            return amounts.length ? plainNumber(sumOf(amounts)) : "";
          }
        : undefined,
    };
  },
};

function plain(value: unknown): string {
  return String(value ?? "");
}
