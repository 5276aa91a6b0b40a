import { RowSet } from "../../base/calculation/RowSet";
import { isRepeated, outerRow } from "../../base/calculation/rowsOfKeys";
import { clearedWhenHidden, pathsTo } from "../../base/templates/clearedWhenHidden";
import { removeKeyIndices } from "../../base/text/strings";
import type { Component } from "../../ui/Component";
import { isOutOfSight } from "../controls/pages/Page";
import type { OpenForm } from "./OpenForm";

/** A result that hides its own field, and shows it again by being gone, stays gone after so many times. */
const MOST_RETURNS = 3;

/**
 * Results whose data are cleared when they are hidden. They are gone as long as they are: what follows from them is the
 * same while the form is open, after it was left, and when it is opened again.
 */
export class ClearedResults {
  /** Their keys in the template. */
  readonly #targets: ReadonlySet<string>;
  readonly #timesCleared = new Map<string, number>();
  #isStarted = false;
  #changedRows: RowSet | undefined;

  constructor(readonly form: OpenForm) {
    const { calculations, pages } = form.template;
    const targets = calculations.flatMap(({ type, display = "" }) =>
      type === "variable" || form.isReadOnly ? [] : display.slice(1, -1),
    );
    this.#targets = clearedWhenHidden(pages, targets);
  }

  /** To be called once the pages are there, and whenever they are others: nobody knew before what is hidden. */
  start(): void {
    this.#isStarted = true;
    this.#changedRows = RowSet.all();
  }

  /** Notes that something with this key, or with this path above it, was hidden or shown. */
  note(place: string): void {
    if (this.#targets.size === 0) return;
    this.#changedRows ??= new RowSet();
    const row = outerRow(place);
    if (row === undefined) this.#changedRows.addFrom(0);
    else this.#changedRows.add(row);
  }

  /** Lets the results follow what was hidden or shown. Those of rows that aren't made yet follow later. */
  renew(): void {
    const rows = this.#changedRows;
    this.#changedRows = undefined;
    if (!rows) return;
    const { calculations, deferredRows } = this.form;
    for (const target of this.#targets)
      calculations.renew(target, isRepeated(target) ? deferredRows.madeOf(target, rows) : RowSet.all());
  }

  /** All follows: what a result has done to itself is forgotten. */
  settled(): void {
    this.#timesCleared.clear();
  }

  /** Whether a result may be stored. */
  stateOf(dataKey: string): "kept" | "cleared" | "unknown" {
    if (!this.#targets.has(removeKeyIndices(dataKey))) return "kept";
    if (!this.#isStarted) return "unknown";
    const times = this.#timesCleared.get(dataKey) ?? 0;
    const { fields } = this.form;
    const isHidden = pathsTo(dataKey).some((path) => this.#isCleared(fields.getField(path)));
    if (isHidden) this.#timesCleared.set(dataKey, times + 1);
    return isHidden || times >= MOST_RETURNS ? "cleared" : "kept";
  }

  #isCleared(component: Component | undefined): boolean {
    if (!component?.get("clearHiddenData")) return false;
    return isOutOfSight(component) && !this.form.isRestricted(component);
  }
}
