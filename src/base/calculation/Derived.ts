import type { FormulaTimes } from "../templates/formulaTimes";
import type { KeyMapRow } from "../templates/KeyMapRow";
import type { PageComponent } from "../templates/PageComponent";
import type { FormulaInput } from "./bindRows";
import type { FormulaInputs, FormulaSource } from "./FormulaInputs";
import type { RowSet } from "./RowSet";
import type { RuledField } from "./rules";

/** A document whose values follow from each other. */
export interface DerivingForm extends FormulaSource {
  readonly template: FormulaSource["template"] & {
    readonly keyMap: readonly KeyMapRow[];
    readonly pages?: readonly PageComponent[];
    readonly formulaTimes?: FormulaTimes;
  };
  readonly inputs: FormulaInputs;
  readonly rules: readonly RuledField[];
  /** Takes over what a key's value follows to. */
  setDerivedValue(dataKey: string, value: unknown): void;
  /** Whether a field can hold what was entered before there was a formula for it. */
  precedesFormula(field: string): boolean;
  /** Notes that a field that could holds the results of its formula from now on. */
  noteCalculated(field: string): void;
  /** Takes over what a variable stands for from now on; nothing when it is empty. */
  setVariable(name: string, value: FormulaInput | undefined): void;
}

/** A value of a document that follows from others: a formula's result, or what a table adds up. */
export interface Derived {
  /** Its key, without row indices. */
  readonly target: string;
  readonly isVariable?: boolean;
  /** What it follows from. */
  readonly names: readonly string[];
  /** What it is now, by data key; nothing when all stays as it is. */
  results(rows: RowSet): ReadonlyMap<string, unknown> | undefined;
}
