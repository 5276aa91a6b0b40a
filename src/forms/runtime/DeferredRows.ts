import { RowSet } from "../../base/calculation/RowSet";
import { clock, type Timer } from "../../base/dates/clock";
import type { Component } from "../../ui/Component";
import { Container } from "../../ui/components/Container";
import { Repeatable } from "../controls/rows/Repeatable";
import { autoFillRows } from "./autoFill";
import type { OpenForm } from "./OpenForm";

/** So many rows of a panel are made when the form opens. */
const MADE_AT_ONCE = 20;
/** The others follow in portions of so many milliseconds, between which the page responds. */
const PORTION = 8;

/**
 * Keeps thousands of repeated rows from holding up a form that opens. A far row is an empty box at first. Its
 * components are made as soon as anything looks for them, else a little later, from what the document holds then.
 */
export class DeferredRows {
  readonly #waiting = new Set<Container>();
  #timer: Timer | undefined;

  constructor(readonly form: OpenForm) {}

  /** Defers a new component if it is a far row of an outermost panel. */
  consider(row: Component): void {
    const isFar = Number(row.initialSettings.rowIndex ?? 0) >= MADE_AT_ONCE;
    if (!isFar || !(row instanceof Container) || row instanceof Repeatable || !this.#mayDefer(row.owner))
      return;
    row.defer((fill) => this.#make(row, fill));
    this.#waiting.add(row);
    this.#goOnLater();
  }

  get areWaiting(): boolean {
    return this.#waiting.size > 0;
  }

  /** The rows in which a key of the template has its component by now. */
  madeOf(templateKey: string, rows: RowSet): RowSet {
    const all = this.#rowsAround(templateKey);
    if (!all) return rows;
    const made = new RowSet();
    for (const row of rows.within(all.length)) if (!all[row].isDeferred) made.add(row);
    return made;
  }

  /** Makes some of the rows that a key of the template lies in. */
  makeRowsOf(templateKey: string, rows: RowSet): void {
    const all = this.#rowsAround(templateKey) ?? [];
    for (const row of rows.within(all.length)) all[row].makeParts();
  }

  /** Makes all rows that wait. */
  finish(): void {
    if (this.areWaiting) this.#makeUntil(Number.POSITIVE_INFINITY);
  }

  /** The form is left: rows that wait aren't made any more. */
  stop(): void {
    clock.clearTimeout(this.#timer);
  }

  #rowsAround(templateKey: string): readonly Component[] | undefined {
    const [name, inRow] = templateKey.split(".");
    const panel = this.areWaiting && inRow ? this.form.fields.getField(name) : undefined;
    return panel instanceof Repeatable ? panel.children : undefined;
  }

  /** The rows of a repeater's target can't wait: they follow their source only after its data has moved. */
  #mayDefer(panel: Component | undefined): boolean {
    const { mode, repeaters } = this.form;
    if (mode === "design" || mode === "print" || panel?.type !== "dynamicpanel" || panel.isReady)
      return false;
    const { key, keyPath } = panel;
    return Boolean(key && !keyPath && !panel.get("shallow") && !repeaters.showsUnder(`${key}.`));
  }

  #goOnLater(): void {
    this.#timer ??= clock.setTimeout(() => {
      this.#timer = undefined;
      this.#makeUntil(performance.now() + PORTION);
      if (this.areWaiting) this.#goOnLater();
    }, 1);
  }

  #makeUntil(end: number): void {
    this.form.changes.during(() => {
      for (const row of this.#waiting) {
        row.makeParts();
        this.#waiting.delete(row);
        if (performance.now() > end) return;
      }
    });
  }

  /** Does for one row what opening the form has done for the first ones. */
  #make(row: Container, fill: () => void): void {
    const { form } = this;
    form.changes.during(() => {
      fill();
      row.set({ isOpening: true });
      form.styles.updateBelow(row.keyPath);
      row.set({ isOpening: undefined });
      if (row.owner?.wasDrawn) autoFillRows(form, [row]);
    });
  }
}
