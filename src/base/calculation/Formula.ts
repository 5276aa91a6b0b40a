import type { Calculation } from "../templates/translateKeys";
import { AppMath } from "./AppMath";
import type { Derived, DerivingForm } from "./Derived";
import { namesIn } from "./namesIn";
import type { RowSet } from "./RowSet";
import { isRepeated } from "./rowsOfKeys";

/** A formula that a template's designer has written, with its target. */
export class Formula implements Derived {
  readonly target: string;
  readonly isVariable: boolean;
  readonly names: readonly string[];
  readonly #formula: string;

  constructor(
    readonly form: DerivingForm,
    { type, formula, display = "" }: Calculation,
  ) {
    this.target = display.slice(1, -1);
    this.isVariable = type === "variable";
    this.#formula = formula ?? "";
    this.names = namesIn(this.#formula);
  }

  results(rows: RowSet): ReadonlyMap<string, unknown> | undefined {
    const inputs = this.form.inputs.getTplValues(this.#formula, [], rows);
    // A constant names no rows, and a formula may be still to be written: neither must empty its target.
    if (!inputs && (isRepeated(this.target) || !this.#formula.trim())) return undefined;
    return AppMath.run(this.#formula, inputs ?? new Map(), this.target);
  }
}
