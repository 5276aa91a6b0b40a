import type { DocumentData } from "../entries/DocumentData";
import type { NumberMarks } from "../numbers/numberFormat";
import { NAME, namesOrValues } from "../templates/namesOrValues";
import type { Calculation } from "../templates/translateKeys";
import { removeKeyIndices, transferKey } from "../text/strings";
import { isBlank } from "../values/isEmpty";
import { valueOfType } from "../values/valueOfType";
import type { FormulaData, FormulaInput } from "./bindRows";
import type { Engine } from "./Engine";
import { RowSet } from "./RowSet";
import { isInRows, isRepeated, keyInRow } from "./rowsOfKeys";

/** A document with what its template says of it, on a page or without one. */
export interface FormulaSource {
  readonly document: Pick<DocumentData, "getValue" | "getRecords">;
  readonly template: { readonly calculations: readonly Calculation[] };
  readonly repeaters: { sourceOf(target: string): string | undefined };
  readonly calculationEngine: Engine;
  /** Those that numbers in its texts are written with; unknown where nobody has it open. */
  readonly marks?: NumberMarks;
  /** Results of formulas that the document doesn't keep, by the variable's name. */
  readonly tempValues: ReadonlyMap<string, FormulaInput>;
  /** The data keys of what counts no more, although the document still holds it. */
  readonly hiddenEntries?: Pick<ReadonlySet<string>, "has">;
}

/** Collects what the names in formulas, rules and texts stand for. */
export class FormulaInputs {
  constructor(readonly source: FormulaSource) {}

  /** The values of some names, in all rows or in some. What lies outside of all rows is always there. */
  valuesOfAll(names: readonly string[], rows?: RowSet): FormulaData {
    const known = [...new Set(names)].filter((name) => !name.startsWith("_"));
    return new Map(known.map((name) => [name, this.valuesOf(name, rows)]));
  }

  /** What one name stands for, in all rows or in some. */
  valuesOf(name: string, rows = RowSet.all()): FormulaInput {
    return inRows(this.#read(name, rows), rows);
  }

  /** What a rule reads as "value" at a data key, which can show another one's data. */
  valueAt(dataKey: string): unknown {
    const input = this.valuesOf(dataKey);
    return "value" in input ? input.value : null;
  }

  /** Whether all names that are read in rows are stored in the outermost row of the target. */
  readsOwnRowOnly(names: readonly string[], target: string): boolean {
    const { repeaters, template } = this.source;
    const ownRows = target.slice(0, target.indexOf(".") + 1);
    const isVariable = (name: string) =>
      template.calculations.some(({ type, display }) => type === "variable" && display === `{${name}}`);
    const isInOwnRow = (name: string) =>
      name.startsWith(ownRows) && isRepeated(name) && !repeaters.sourceOf(name) && !isVariable(name);
    return isInOwnRow(target) && names.every((name) => !name.includes(".") || isInOwnRow(name));
  }

  /** Where no name is stored beside a value, it stands for itself. */
  #read(name: string, rows: RowSet): FormulaInput {
    const own = this.#readStored(name, rows);
    if (!name.endsWith(NAME)) return own;
    const values = this.#readStored(name.slice(0, -NAME.length), rows);
    if ("value" in own) return isBlank(own.value) ? values : own;
    if ("value" in values) return own;
    return { records: namesOrValues(name, (key) => (key === name ? own : values).records) };
  }

  #readStored(name: string, rows: RowSet): FormulaInput {
    const { document, tempValues, repeaters, calculationEngine, hiddenEntries, marks } = this.source;
    const variable = tempValues.get(name);
    if (variable) return variable;

    const pattern = removeKeyIndices(name);
    const isKnown = (key: string) => calculationEngine.getDataFieldType(key) !== null;
    // What shows another field's value has no choices of its own.
    if (pattern.endsWith("._") && repeaters.sourceOf(pattern.slice(0, -2)))
      return this.#readStored(name.slice(0, -2), rows);
    const source = repeaters.sourceOf(pattern) ?? pattern;
    const { type, format } = calculationEngine.fieldAt(source) ?? {};
    const spelling = { marks, format };

    const isCounted = (key: string) => !hiddenEntries?.has(key);
    const valueAt = (key: string) => ({
      value: isCounted(key) ? valueOfType(document.getValue(key, type), type, spelling) : null,
    });
    const several = source === pattern || name.includes(".") ? [] : document.getRecords(`${source}._`);
    const choices = several.filter(({ k }) => isCounted(k));
    if (choices.length) return { value: choices.length > 1 ? choices.map(({ v }) => v) : choices[0].v };
    if (!name.includes(".") || !source.includes(".")) return valueAt(source);
    if (name !== pattern) return valueAt(keyInRow(name, source));
    const isOfSeveral = source !== pattern && isKnown(`${source}._`);
    const records = document.getRecords(isOfSeveral ? `${source}._` : source, false, type, rows.listed);
    return {
      records: records
        .filter(({ k }) => isCounted(k))
        .map(({ k, v }) => ({
          k: source === name ? k : transferKey(k, name),
          v: valueOfType(v, type, spelling),
        })),
    };
  }
}

function inRows(input: FormulaInput, rows: RowSet): FormulaInput {
  if (rows.isAll || "value" in input) return input;
  return { records: input.records.filter(({ k }) => isInRows(k, rows)) };
}
