import type { DataEntry } from "../entries/DataEntry";
import { raise } from "../events/raise";
import { removeKeyIndices } from "../text/strings";
import { needsNoEntry } from "../values/needsNoEntry";
import type { FormulaInput } from "./bindRows";
import type { Derived, DerivingForm } from "./Derived";
import { Formula } from "./Formula";
import { clearWhenHidden } from "./Hiding";
import { NameIndex } from "./NameIndex";
import { RowSet } from "./RowSet";
import { isInRows, isRepeated, outerRow, partAround } from "./rowsOfKeys";
import { Total, totalsOf } from "./Total";

/** How often one value may be worked out after one change. Only what feeds itself comes that far. */
const MOST_RUNS = 100;

/** A formula that reads its own result may fill in what is missing, but not go on from there. */
const MOST_RUNS_IN_CIRCLE = 3;

/** Keeps all that follows from a document's data up to date, in the order of dependency. */
export class Calculations {
  readonly formulas: readonly Formula[];
  /** Each comes after those that it reads, so that one change works each of them out once. */
  readonly #all: readonly Derived[];
  readonly #index = new NameIndex<Derived>((derived) => this.#movesWithRow(derived));
  readonly #waiting = new Map<Derived, RowSet>();
  readonly #runs = new Map<Derived, number>();
  /** Those that read their own results, also by way of each other. */
  readonly #circular: ReadonlySet<Derived>;
  /** What these had before the present change. */
  readonly #former = new Map<Derived, readonly DataEntry[]>();

  /** @param isKept whether a value is kept up to date; all are unless told otherwise */
  constructor(
    readonly form: DerivingForm,
    readonly isKept: (derived: Derived) => boolean = () => true,
  ) {
    const { calculations, keyMap } = form.template;
    this.formulas = calculations.flatMap((calculation) =>
      calculation.display ? new Formula(form, calculation) : [],
    );
    const all: Derived[] = [...this.formulas, ...totalsOf(keyMap).map((total) => new Total(form, total))];
    const results = this.formulas.filter(({ isVariable }) => !isVariable);
    if (results.some(isKept)) clearWhenHidden(form, results, all);
    for (const derived of all) this.#register(derived);
    const dependentsOf = ({ target }: Derived) => this.#index.touchedBy(target);
    this.#all = orderByDependency(all, dependentsOf);
    this.#circular = inCircles(this.#all, dependentsOf);
  }

  /** Whether a formula says what is stored under a data key. */
  givesResult(dataKey: string): boolean {
    const target = removeKeyIndices(dataKey);
    return this.formulas.some((formula) => formula.target === target && !formula.isIdle);
  }

  /** Marks what follows from the key, or all, to be worked out with the next `settle`. */
  touch(changedKey?: string): void {
    if (changedKey !== undefined) this.#index.touch(changedKey, this.#waiting);
    else for (const derived of this.#all) this.#waiting.set(derived, RowSet.all());
  }

  /** Works out what waits, and what follows from that, until nothing is left. */
  settle(): void {
    if (!this.form.calculationEngine.isValid()) return;
    while (this.#waiting.size > 0) {
      for (const derived of this.#all) {
        const rows = this.#waiting.get(derived);
        if (!rows) continue;
        this.#waiting.delete(derived);
        if (this.isKept(derived) && this.#mayRun(derived)) this.#run(derived, rows);
      }
    }
    this.#runs.clear();
    this.#former.clear();
  }

  /** Whether a formula's result follows from itself. */
  isCircular(formula: Formula): boolean {
    return this.#circular.has(formula);
  }

  /** The keys, without row indices, whose values follow from those of the changed keys, also by way of each other. */
  keysFollowingFrom(changedKeys: readonly string[]): Set<string> {
    const found = new Set(changedKeys.flatMap((key) => [...this.#index.touchedBy(key)]));
    // The loop comes to what it adds, too.
    for (const { target } of found) for (const next of this.#index.touchedBy(target)) found.add(next);
    return new Set(Array.from(found, ({ target }) => target));
  }

  #register(derived: Derived): void {
    for (const name of derived.names) {
      this.#index.add(name, derived);
      const source = this.form.repeaters.sourceOf(removeKeyIndices(name));
      if (source) this.#index.add(source, derived);
    }
    // Where rows of another part feed those of its own, a row that comes or goes here gives the others new partners.
    const rows = partAround(derived.target);
    if (rows && !this.#movesWithRow(derived)) this.#index.add(rows, derived);
  }

  #movesWithRow({ names, target, isVariable }: Derived): boolean {
    return !isVariable && this.form.inputs.readsOwnRowOnly(names, target);
  }

  #mayRun(derived: Derived): boolean {
    const runs = (this.#runs.get(derived) ?? 0) + 1;
    this.#runs.set(derived, runs);
    const isCircular = this.#circular.has(derived);
    const most = isCircular ? MOST_RUNS_IN_CIRCLE : MOST_RUNS;
    if (runs === 1 && isCircular) this.#former.set(derived, this.#resultsOf(derived));
    if (runs === most) {
      raise({ msg: `Calculation feeds itself: {${derived.target}}`, sourceClass: "Calculations" });
      this.#restore();
    }
    return runs < most;
  }

  /** Gives fields back what they had before formulas went round in a circle, which ends here. */
  #restore(): void {
    for (const derived of this.#circular) this.#runs.set(derived, MOST_RUNS_IN_CIRCLE);
    for (const [derived, former] of this.#former) {
      for (const { k } of this.#resultsOf(derived)) this.form.setDerivedValue(k, null);
      for (const { k, v } of former) this.form.setDerivedValue(k, v);
    }
  }

  #resultsOf({ target, isVariable }: Derived): DataEntry[] {
    return isVariable ? [] : this.form.document.getRecords(target).map((entry) => ({ ...entry }));
  }

  /** What lies outside of all rows needs all of them. */
  #run(derived: Derived, touchedRows: RowSet): void {
    const { target, isVariable } = derived;
    const rows = isRepeated(target) ? touchedRows : RowSet.all();
    const results = derived.results(rows);
    if (!results) return;
    if (isVariable) this.#keep(target, results, rows);
    else this.#store(target, results, rows);
  }

  /** Rows that no longer give a result lose the one they had. */
  #store(target: string, results: ReadonlyMap<string, unknown>, rows: RowSet): void {
    const records = this.form.document.getRecords(target, false, undefined, rows.listed);
    const stale = records.filter(({ k }) => !results.has(k) && isInRows(k, rows));
    for (const [key, result] of results) this.form.setDerivedValue(key, result);
    for (const { k } of stale) this.form.setDerivedValue(k, null);
  }

  #keep(target: string, results: ReadonlyMap<string, unknown>, rows: RowSet): void {
    const before = this.form.tempValues.get(target);
    const next = toInput(target, results, recordsBeside(rows, before));
    if (!isSameInput(before, next)) this.form.setVariable(target, next);
  }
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

/** The items that depend on themselves, also by way of each other, of those in the order of dependency. */
function inCircles<Item>(
  items: readonly Item[],
  dependentsOf: (item: Item) => Iterable<Item>,
): ReadonlySet<Item> {
  const left = new Set(items);
  // Those that lead to no circle go from the end on, those that none leads to from the start.
  for (const item of items.toReversed())
    if (![...dependentsOf(item)].some((dependent) => left.has(dependent))) left.delete(item);
  const feeders = new Map<Item, number>();
  const count = (item: Item, change: number) => {
    for (const dependent of dependentsOf(item))
      feeders.set(dependent, (feeders.get(dependent) ?? 0) + change);
  };
  for (const item of left) count(item, 1);
  for (const item of left) {
    if (feeders.get(item)) continue;
    left.delete(item);
    count(item, -1);
  }
  return left;
}
