import type { DataEntry } from "../entries/DataEntry";
import { raise } from "../events/raise";
import { withoutNoise } from "../numbers/decimals";
import { removeKeyIndices } from "../text/strings";
import { needsNoEntry } from "../values/needsNoEntry";
import type { FormulaInput } from "./bindRows";
import type { Derived, DerivingForm } from "./Derived";
import { Formula } from "./Formula";
import { clearWhenHidden } from "./Hiding";
import { NameIndex, rowsFor } from "./NameIndex";
import { RowSet } from "./RowSet";
import { isInRows, isRepeated, outerRow, partAround } from "./rowsOfKeys";
import { Total, totalsOf } from "./Total";

/** How often one value may be worked out after one change. Only what feeds itself comes that far. */
const MOST_RUNS = 100;

/** Formulas that read their own results fill in what is missing, then follow each other once, but don't go on from there. */
const MOST_RUNS_IN_CIRCLE = 4;

/** What has changed since a document's results were worked out. */
export interface News {
  /** The targets of formulas. */
  readonly formulas: readonly string[];
  /** The data keys of values. */
  readonly values: readonly string[];
  /** All results that an edit changes, by target, with their rows: what was entered for them gives way, as on an open page. */
  readonly results?: ReadonlyMap<string, RowSet>;
}

/** Keeps all that follows from a document's data up to date, in the order of dependency. */
export class Calculations {
  readonly formulas: readonly Formula[];
  /** Each comes after those that it reads, so that one change works each of them out once. */
  readonly #all: readonly Derived[];
  readonly #index = new NameIndex<Derived>((derived) => this.#movesWithRow(derived));
  readonly #waiting = new Map<Derived, RowSet>();
  readonly #runs = new Map<Derived, number>();
  /** Those that read their own results, with the others by way of which they do. */
  readonly #circles: ReadonlyMap<Derived, readonly Derived[]>;
  /** By target, what gives these back what they had before the present change. */
  readonly #undo = new Map<string, () => void>();
  /** What the results of circles had before it, by data key. */
  readonly #former = new Map<string, unknown>();
  #isOpening = false;
  #isEdit = false;
  /** The targets of formulas that have nothing to work with, while all are worked out. */
  readonly #idle = new Set<string>();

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
    const { ordered, circles } = orderByDependency(all, ({ target }) => this.#index.touchedBy(target));
    this.#all = ordered;
    this.#circles = circles;
  }

  /** Whether a formula says what is stored under a data key. */
  givesResult(dataKey: string): boolean {
    const target = removeKeyIndices(dataKey);
    return this.formulas.some((formula) => formula.target === target && !formula.isIdle);
  }

  /** Marks what follows from the key to be worked out with the next `settle`. */
  touch(changedKey: string): void {
    this.#index.touch(changedKey, this.#waiting);
  }

  /** Marks the result that is stored under a data key to be worked out with the next `settle`. */
  renew(dataKey: string): void {
    const target = removeKeyIndices(dataKey);
    for (const formula of this.formulas)
      if (formula.target === target) rowsFor(this.#waiting, formula).add(outerRow(dataKey));
  }

  /**
   * Has the next `settle` work out what is missing. What the document holds stays until something changes that it follows from.
   * @param news without it, everything can have changed
   */
  open(news?: News): void {
    this.#isOpening = true;
    this.#isEdit = news?.results !== undefined;
    const renewed = news && new Set(news.formulas);
    for (const derived of this.#all) {
      const { target } = derived;
      const isTouched =
        !(derived instanceof Formula) || this.#circles.has(derived) || renewed?.has(target) !== false;
      const rows = isTouched ? RowSet.all() : news?.results?.get(target);
      if (rows) this.#waiting.set(derived, rows);
      else if (!this.#waiting.has(derived)) this.#waiting.set(derived, new RowSet());
    }
    for (const key of news?.values ?? []) this.touch(key);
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
    this.#undo.clear();
    this.#former.clear();
    this.#isOpening = false;
    this.#idle.clear();
  }

  /** Whether a formula's result follows from itself. */
  isCircular(formula: Formula): boolean {
    return this.#circles.has(formula);
  }

  /**
   * The keys, without row indices, whose values follow from those of the changed keys, also by way of each other; with the
   * rows that it concerns.
   */
  keysFollowingFrom(changedKeys: readonly string[]): Map<string, RowSet> {
    const found = new Map<Derived, RowSet>();
    for (const key of changedKeys) this.#index.touch(key, found);
    let size: number;
    do {
      size = found.size;
      for (const derived of this.#all) {
        const rows = found.get(derived);
        for (const key of rows ? keysInRows(derived.target, rows) : []) this.#index.touch(key, found);
      }
    } while (found.size > size); // where some follow from each other
    const following = new Map<string, RowSet>();
    for (const [{ target }, rows] of found)
      following.set(target, isRepeated(target) && !following.has(target) ? rows : RowSet.all());
    return following;
  }

  #register(derived: Derived): void {
    for (const name of derived.names) {
      // Who reads the first row follows from the column, too.
      for (const key of new Set([name, removeKeyIndices(name)])) this.#index.add(key, derived);
      const source = this.form.repeaters.sourceOf(removeKeyIndices(name).replace(/\._$/, ""));
      // The source can have become a field of several choices.
      for (const key of source ? [source, `${source}._`] : []) this.#index.add(key, derived);
    }
    // Where rows of another part feed those of its own, a row that comes or goes here gives the others new partners.
    const rows = partAround(derived.target);
    if (rows && !this.#movesWithRow(derived)) this.#index.add(rows, derived);
  }

  #movesWithRow({ names, target, isVariable }: Derived): boolean {
    return !isVariable && this.form.inputs.readsOwnRowOnly(names, target);
  }

  #mayRun(derived: Derived): boolean {
    const { target } = derived;
    const runs = (this.#runs.get(derived) ?? 0) + 1;
    this.#runs.set(derived, runs);
    const circle = this.#circles.get(derived);
    const most = circle ? MOST_RUNS_IN_CIRCLE : MOST_RUNS;
    if (circle && !this.#undo.has(target)) this.#undo.set(target, this.#undoOf(derived));
    if (runs === most) {
      raise({ msg: `Calculation feeds itself: {${target}}`, sourceClass: "Calculations" });
      // The circle ends here.
      for (const each of circle ?? []) this.#runs.set(each, most);
      for (const each of circle ?? []) this.#undo.get(each.target)?.();
    }
    return runs < most;
  }

  #undoOf({ target, isVariable }: Derived): () => void {
    if (isVariable) {
      const former = this.form.tempValues.get(target);
      return () => this.form.setVariable(target, former, [target]);
    }
    const former = new Map(this.form.document.getRecords(target, true).map(({ k, v }) => [k, v]));
    for (const [key, value] of former) this.#former.set(key, value);
    return () => this.#store(target, former, RowSet.all());
  }

  /** What lies outside of all rows needs all of them. */
  #run(derived: Derived, waiting: RowSet): void {
    const { target, isVariable } = derived;
    const touched = isRepeated(target) || waiting.isEmpty ? waiting : RowSet.all();
    const rows = this.#isOpening ? RowSet.all() : touched;
    const found = derived.results(rows);
    if (!found) return;
    const held = this.#isOpening ? this.#heldBeside(derived, found, touched) : new Map<string, unknown>();
    if (isVariable) {
      this.#keep(target, found, rows, touched);
      return;
    }
    const calculated = held.size === 0 && rows.isAll ? [target] : [...found.keys()];
    const news = calculated.filter((key) => !held.has(key)).filter(this.form.precedesFormula(target));
    if (news.length > 0) this.form.noteCalculated(news);
    const results = new Map([...found, ...held]);
    if (!this.#circles.has(derived)) this.#store(target, results, rows);
    else if (this.#runs.get(derived) === 1) {
      // The others come first: what was entered isn't to follow from what is still missing.
      this.#waiting.set(derived, rows);
      this.#fillIn(results);
    } else {
      const isAlone = this.#followsItself(derived);
      this.#store(target, isAlone ? this.#besideFormer(results) : this.#asEntered(results), rows);
    }
  }

  /**
   * What an opened document goes on to hold in place of a formula's results: all that follows from no change, and what was entered
   * before there was a formula, or because it has nothing to work with.
   */
  #heldBeside(
    derived: Derived,
    results: ReadonlyMap<string, unknown>,
    touched: RowSet,
  ): ReadonlyMap<string, unknown> {
    const { target } = derived;
    const isEarlier = this.form.precedesFormula(target);
    const fed = derived instanceof Formula ? this.#rowsWithInput(derived) : RowSet.all();
    const isEntered = (key: string) => isEarlier(key) || !isInRows(key, fed);
    const stays = (key: string) => !isInRows(key, touched) || (!this.#isEdit && isEntered(key));
    const held = this.form.document.getRecords(target).filter(({ k, v }) => v !== results.get(k) && stays(k));
    return new Map(held.map(({ k, v }) => [k, v]));
  }

  /** The rows in which a formula has something to work with. What others make of nothing, or of constants, is none. */
  #rowsWithInput(formula: Formula): RowSet {
    const { target, place, operands, readsToday } = formula;
    const { inputs, repeaters } = this.form;
    const rows = new RowSet();
    for (const name of operands) {
      const key = removeKeyIndices(name);
      if (this.#idle.has(repeaters.sourceOf(key) ?? key)) continue;
      const input = inputs.valuesOf(name);
      const records = "value" in input ? [{ k: key, v: input.value }] : input.records;
      const isBeside = partAround(key) === partAround(place); // what lies elsewhere is there for all rows
      for (const { k, v } of records) if (!needsNoEntry(v)) rows.add(isBeside ? outerRow(k) : undefined);
    }
    const isConstant = operands.length === 0;
    if (rows.isEmpty && !(isConstant && readsToday)) this.#idle.add(target);
    // A circle fills in what is missing.
    return isConstant || this.#circles.has(formula) ? RowSet.all() : rows;
  }

  #fillIn(results: ReadonlyMap<string, unknown>): void {
    for (const [key, result] of results)
      if (this.form.document.getValue(key) === null) this.form.setDerivedValue(key, result);
  }

  /** Whether a circle leads through no other field: a column's total is none. */
  #followsItself(derived: Derived): boolean {
    const circle = this.#circles.get(derived) ?? [];
    return circle.every((each) => each.isVariable || each instanceof Total || each.target === derived.target);
  }

  /** What a field gets from itself only fills in what was missing. */
  #besideFormer(results: ReadonlyMap<string, unknown>): ReadonlyMap<string, unknown> {
    return new Map(Array.from(results, ([key, result]) => [key, this.#former.get(key) ?? result]));
  }

  /** A number that comes back to where it was entered has lost its last digits on the way: 54.10999999999999 for 54.11. */
  #asEntered(results: ReadonlyMap<string, unknown>): ReadonlyMap<string, unknown> {
    const entered = (key: string, result: unknown) => {
      const stored = this.form.document.getValue(key);
      return withoutNoise(stored) === withoutNoise(result) ? stored : result;
    };
    return new Map(Array.from(results, ([key, result]) => [key, entered(key, result)]));
  }

  /** Rows that no longer give a result lose the one they had. */
  #store(target: string, results: ReadonlyMap<string, unknown>, rows: RowSet): void {
    const records = this.form.document.getRecords(target, false, undefined, rows.listed);
    const stale = records.filter(({ k }) => !results.has(k) && isInRows(k, rows));
    for (const [key, result] of results) this.form.setDerivedValue(key, result);
    for (const { k } of stale) this.form.setDerivedValue(k, null);
  }

  /** What a variable of an opened document stands for is only news where it follows from a change. */
  #keep(target: string, results: ReadonlyMap<string, unknown>, rows: RowSet, touched: RowSet): void {
    const before = this.form.tempValues.get(target);
    const next = toInput(target, results, recordsBeside(rows, before));
    const changed = changedKeys(target, before, next);
    const news = this.#isOpening ? changed.filter((key) => isInRows(key, touched)) : changed;
    if (changed.length > 0) this.form.setVariable(target, next, news);
  }
}

/** The keys of a target's values in some rows; its own where that means all. */
function keysInRows(target: string, { listed }: RowSet): string[] {
  return listed && isRepeated(target) ? listed.map((row) => target.replace(".", `.${row}.`)) : [target];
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

/** The data keys under which a variable stands for something else than before. */
function changedKeys(
  target: string,
  before: FormulaInput | undefined,
  next: FormulaInput | undefined,
): string[] {
  const [former, present] = [before, next].map((input) => {
    const records = !input ? [] : "value" in input ? [{ k: target, v: input.value }] : input.records;
    return new Map(records.map(({ k, v }) => [k, v]));
  });
  const keys = new Set([...former.keys(), ...present.keys()]);
  return [...keys].filter((key) => !Object.is(former.get(key), present.get(key)));
}

/**
 * Sorts the items so that each comes before those that depend on it, and finds the circles: for each item that depends on
 * itself, all that depend on it and it on them. These keep their order.
 */
function orderByDependency<Item>(
  items: readonly Item[],
  dependentsOf: (item: Item) => ReadonlySet<Item>,
): { ordered: readonly Item[]; circles: ReadonlyMap<Item, readonly Item[]> } {
  const lastFirst: Item[] = [];
  const placeGiven = new Map(items.map((item, place) => [item, place]));
  const circles = new Map<Item, readonly Item[]>();
  /** When each was come to; infinite once its circle is closed. */
  const places = new Map<Item, number>();
  const open: Item[] = [];
  /** Returns the first place of an open circle that the item leads back to. */
  const visit = (item: Item): number => {
    const place = places.size;
    const start = open.push(item) - 1;
    places.set(item, place);
    const dependents = dependentsOf(item);
    let first = place;
    for (const dependent of dependents) first = Math.min(first, places.get(dependent) ?? visit(dependent));
    if (first < place) return first;
    const circle = open.splice(start).sort((one, other) => placeGiven.get(other)! - placeGiven.get(one)!);
    lastFirst.push(...circle);
    for (const each of circle) {
      places.set(each, Number.POSITIVE_INFINITY);
      if (circle.length > 1 || dependents.has(item)) circles.set(each, circle);
    }
    return Number.POSITIVE_INFINITY;
  };
  for (const item of items.toReversed()) if (!places.has(item)) visit(item);
  return { ordered: lastFirst.reverse(), circles };
}
