import type { Calculation } from "../templates/translateKeys";
import { AppMath } from "./AppMath";
import type { Derived, DerivingForm } from "./Derived";
import { READS_TODAY } from "./functions/dates";
import type { Hiding } from "./Hiding";
import { namesIn } from "./namesIn";
import type { RowSet } from "./RowSet";
import { isInMoreRows, isRepeated } from "./rowsOfKeys";
import { namesOf } from "./rules";

/** A formula that a template's designer has written, with its target. */
export class Formula implements Derived {
  readonly target: string;
  readonly isVariable: boolean;
  /** Where it has no result, as its field is hidden. */
  hiding: Hiding | undefined;
  readonly #formula: string;

  constructor(
    readonly form: DerivingForm,
    { type, formula, display = "" }: Calculation,
  ) {
    this.target = display.slice(1, -1);
    this.isVariable = type === "variable";
    this.#formula = formula ?? "";
  }

  /** What the formula works with. */
  get operands(): readonly string[] {
    return namesIn(this.#formula);
  }

  get names(): readonly string[] {
    return this.hiding ? [...this.operands, ...this.hiding.rules.flatMap(namesOf)] : this.operands;
  }

  /** A constant names no rows, and a formula may be still to be written: neither must empty its target. */
  get isIdle(): boolean {
    return namesIn(this.#formula).length === 0 && (isRepeated(this.target) || !this.#formula.trim());
  }

  /** Whether the result can be another one tomorrow. */
  get readsToday(): boolean {
    const rules = this.hiding?.rules ?? [];
    return [this.#formula, ...rules.map(({ rule }) => rule.formula)].some((text) => READS_TODAY.test(text));
  }

  /** What it is worked out for once: its target, or the field whose only choice the result is. */
  get place(): string {
    const field = this.target.replace(/\._$/, "");
    const takesSeveral = this.form.calculationEngine.getDataFieldType(`${field}._-display`) !== null;
    return takesSeveral && !this.operands.some((name) => isInMoreRows(name, field)) ? field : this.target;
  }

  results(rows: RowSet): ReadonlyMap<string, unknown> | undefined {
    if (this.isIdle) return undefined;
    const { place, target } = this;
    const inputs = this.form.inputs.valuesOfAll(this.operands, rows);
    const found = AppMath.run(this.#formula, inputs, place);
    const results = new Map(
      Array.from(found, ([key, value]) => [place === target ? key : `${key}.0._`, value]),
    );
    for (const key of this.hiding?.among([...results.keys()], rows) ?? []) results.delete(key);
    return results;
  }
}
