import type { ChangingTemplate, TemplateFile } from "../templates/formerSettings";
import type { CalculatingTemplate } from "../templates/formulaTimes";
import type { KeyMapRow } from "../templates/KeyMapRow";
import type { FormulaInput } from "./bindRows";
import type { FormulaInputs, FormulaSource } from "./FormulaInputs";
import type { RowSet } from "./RowSet";
import type { ConditionalStyle, RuledField } from "./rules";

/** What a template says of its documents' values. */
export interface FormTemplate<File extends TemplateFile = TemplateFile>
  extends ChangingTemplate<File>,
    CalculatingTemplate {
  readonly keyMap: readonly KeyMapRow[];
  readonly conditionalStyles?: readonly ConditionalStyle[];
  readonly titleTpl?: string;
}

/** A document whose values follow from each other. */
export interface DerivingForm extends FormulaSource {
  readonly template: FormTemplate & FormulaSource["template"];
  readonly inputs: FormulaInputs;
  readonly rules: readonly RuledField[];
  /** Takes over what a key's value follows to. */
  setDerivedValue(dataKey: string, value: unknown): void;
  /** Tells the values of a field that can be what was entered before there was a formula for it. */
  precedesFormula(field: string): (dataKey: string) => boolean;
  /** Notes that such fields, or such values in some of their rows, are results from now on. */
  noteCalculated(dataKeys: readonly string[]): void;
  /**
   * Takes over what a variable stands for from now on; nothing when it is empty.
   * @param changed the data keys under which that is news
   */
  setVariable(name: string, value: FormulaInput | undefined, changed: readonly string[]): void;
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
