import type { FormulaData, FormulaInput } from "../../base/calculation/bindRows";
import { namesIn } from "../../base/calculation/namesIn";
import { RowSet } from "../../base/calculation/RowSet";
import { isInRows, isRepeated, keyInRow } from "../../base/calculation/rowsOfKeys";
import { removeKeyIndices, transferKey } from "../../base/text/strings";
import type { OpenForm } from "./OpenForm";

/** Collects what the names in formulas, rules and texts stand for. */
export class FormulaInputs {
  constructor(readonly form: OpenForm) {}

  /**
   * The values of the names in the text and of some extra names, in all rows or in some. What lies outside of all
   * rows is always there. Null when there are no names.
   */
  getTplValues(text: string, extraNames: readonly string[] = [], rows = RowSet.all()): FormulaData | null {
    const names = new Set([...namesIn(text), ...extraNames]);
    if (names.size === 0) return null;

    const data = new Map<string, FormulaInput>();
    for (const name of names) if (!name.startsWith("_")) data.set(name, inRows(this.#read(name, rows), rows));
    return data;
  }

  /** Whether all that a formula reads in rows is stored in the outermost row of its target. */
  readsOwnRowOnly(formula: string, target: string): boolean {
    const { repeaters, template } = this.form;
    const ownRows = target.slice(0, target.indexOf(".") + 1);
    const isVariable = (name: string) =>
      template.calculations.some(({ type, display }) => type === "variable" && display === `{${name}}`);
    const isInOwnRow = (name: string) =>
      name.startsWith(ownRows) && isRepeated(name) && !repeaters.sourceOf(name) && !isVariable(name);
    return isInOwnRow(target) && namesIn(formula).every((name) => !name.includes(".") || isInOwnRow(name));
  }

  #read(name: string, rows: RowSet): FormulaInput {
    const { document, tempValues, repeaters, calculationEngine } = this.form;
    const variable = tempValues.get(name);
    if (variable) return variable;

    const pattern = removeKeyIndices(name);
    const source = repeaters.sourceOf(pattern) ?? pattern;
    const type = calculationEngine.getDataFieldType(source) ?? undefined;

    if (!name.includes(".") || !source.includes(".")) return { value: document.getValue(source, type) };
    if (name !== pattern) return { value: document.getValue(keyInRow(name, source), type) };
    const records = document.getRecords(source, false, type, rows.listed);
    if (source === name) return { records };
    return { records: records.map(({ k, v }) => ({ k: transferKey(k, name), v })) };
  }
}

function inRows(input: FormulaInput, rows: RowSet): FormulaInput {
  if (rows.isAll || "value" in input) return input;
  return { records: input.records.filter(({ k }) => isInRows(k, rows)) };
}
