import { AppMath } from "../../base/calculation/AppMath";
import type { FormulaInput } from "../../base/calculation/bindRows";
import { NameIndex } from "../../base/calculation/NameIndex";
import { namesIn } from "../../base/calculation/namesIn";
import { RowSet } from "../../base/calculation/RowSet";
import { isInRows, isRepeated, outerRow } from "../../base/calculation/rowsOfKeys";
import type { DataEntry } from "../../base/entries/DataEntry";
import { raise } from "../../base/events/raise";
import type { Calculation } from "../../base/templates/translateKeys";
import { removeKeyIndices } from "../../base/text/strings";
import { needsNoEntry } from "../../base/values/needsNoEntry";
import type { OpenForm } from "./OpenForm";

/** How often one formula may run after one change. Only formulas that feed themselves come that far. */
const MOST_RUNS = 100;

/** Keeps a document's calculated values up to date. */
export class Calculations {
  /** Each formula comes after those that it reads, so that one change runs each of them once. */
  readonly #all: readonly Calculation[];
  readonly #index = new NameIndex<Calculation>(
    (calculation) =>
      calculation.type !== "variable" &&
      this.form.inputs.readsOwnRowOnly(calculation.formula ?? "", targetOf(calculation)),
  );
  readonly #waiting = new Map<Calculation, RowSet>();
  readonly #runs = new Map<Calculation, number>();

  constructor(readonly form: OpenForm) {
    const calculations = form.template.calculations.filter(({ display }) => display);
    for (const calculation of calculations) {
      for (const name of namesIn(calculation.formula ?? "")) {
        this.#index.add(name, calculation);
        const source = form.repeaters.sourceOf(removeKeyIndices(name));
        if (source) this.#index.add(source, calculation);
      }
    }
    this.#all = orderByDependency(calculations, (each) => this.#index.touchedBy(targetOf(each)));
  }

  /** Marks the formulas that read the key, or all of them, to run with the next `settle`. */
  touch(changedKey?: string): void {
    if (changedKey !== undefined) this.#index.touch(changedKey, this.#waiting);
    else for (const calculation of this.#all) this.#waiting.set(calculation, RowSet.all());
  }

  /** Runs what waits, and what its results touch, until nothing is left. */
  settle(): void {
    if (!this.form.calculationEngine?.isValid()) return;
    while (this.#waiting.size > 0) {
      for (const calculation of this.#all) {
        const rows = this.#waiting.get(calculation);
        if (!rows) continue;
        this.#waiting.delete(calculation);
        if (this.#mayRun(calculation)) this.#run(calculation, rows);
      }
      this.form.tables.saveStaleSummaries(); // formulas may read them
    }
    this.#runs.clear();
  }

  #mayRun(calculation: Calculation): boolean {
    const runs = (this.#runs.get(calculation) ?? 0) + 1;
    this.#runs.set(calculation, runs);
    if (runs === MOST_RUNS)
      raise({ msg: `Calculation feeds itself: ${calculation.display}`, sourceClass: "Calculations" });
    return runs < MOST_RUNS;
  }

  /** What lies outside of all rows needs all of them. */
  #run(calculation: Calculation, touchedRows: RowSet): void {
    const target = targetOf(calculation);
    const rows = isRepeated(target) ? touchedRows : RowSet.all();
    const inputs = this.form.inputs.getTplValues(calculation.formula ?? "", [], rows);
    // A constant names no rows, and a formula may be still to be written: neither must empty its target.
    if (!inputs && (isRepeated(target) || !calculation.formula?.trim())) return;
    const results = AppMath.run(calculation.formula, inputs ?? new Map(), target);
    if (calculation.type === "variable") this.#keep(target, results, rows);
    else this.#store(target, results, rows);
  }

  /** Rows that no longer give a result lose the one they had. */
  #store(target: string, results: ReadonlyMap<string, unknown>, rows: RowSet): void {
    const { document, values } = this.form;
    const records = document.getRecords(target, false, undefined, rows.listed);
    const stale = records.filter(({ k }) => !results.has(k) && isInRows(k, rows));
    for (const [key, result] of results) values.setValue(key, result, true);
    for (const { k } of stale) values.setValue(k, null, true);
  }

  #keep(target: string, results: ReadonlyMap<string, unknown>, rows: RowSet): void {
    const { tempValues } = this.form;
    const before = tempValues.get(target);
    const next = toInput(target, results, recordsBeside(rows, before));
    if (isSameInput(before, next)) return;
    this.form.styles.beforeChange(target);
    if (next) tempValues.set(target, next);
    else tempValues.delete(target);
    this.form.changes.note(target);
  }
}

function targetOf({ display = "" }: Calculation): string {
  return display.slice(1, -1);
}

/** What a variable stands for in later formulas: its rows, or its one value. Nothing when it is empty. */
function toInput(
  target: string,
  results: ReadonlyMap<string, unknown>,
  kept: readonly DataEntry[],
): FormulaInput | undefined {
  if (!target.includes(".")) {
    const value = results.get(target);
    return needsNoEntry(value) ? undefined : { value };
  }
  const records = Array.from(results, ([k, v]) => ({ k, v })).filter(({ v }) => !needsNoEntry(v));
  if (kept.length === 0) return records.length > 0 ? { records } : undefined;
  return { records: [...kept, ...records].sort((a, b) => (outerRow(a.k) ?? 0) - (outerRow(b.k) ?? 0)) };
}

/** What a variable holds in the rows that weren't worked out again. */
function recordsBeside(rows: RowSet, variable: FormulaInput | undefined): DataEntry[] {
  return variable && "records" in variable ? variable.records.filter(({ k }) => !isInRows(k, rows)) : [];
}

function isSameInput(one: FormulaInput | undefined, other: FormulaInput | undefined): boolean {
  if (!one || !other) return one === other;
  if ("value" in one) return "value" in other && Object.is(one.value, other.value);
  return (
    "records" in other &&
    one.records.length === other.records.length &&
    one.records.every(({ k, v }, at) => other.records[at].k === k && Object.is(other.records[at].v, v))
  );
}

/** Sorts the items so that each comes before those that depend on it, as far as they don't go in circles. */
function orderByDependency<Item>(
  items: readonly Item[],
  dependentsOf: (item: Item) => Iterable<Item>,
): Item[] {
  const seen = new Set<Item>();
  const lastFirst: Item[] = [];
  const visit = (item: Item) => {
    if (seen.has(item)) return;
    seen.add(item);
    for (const dependent of dependentsOf(item)) visit(dependent);
    lastFirst.push(item);
  };
  for (const item of items.toReversed()) visit(item);
  return lastFirst.reverse();
}
