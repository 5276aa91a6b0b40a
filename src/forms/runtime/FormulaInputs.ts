import { removeKeyIndices, transferKey } from "../../base/text/strings";
import type { FormulaData, FormulaInput } from "../calculation/bindRows";
import { keyInRow } from "./keyInRow";
import { namesIn } from "./namesIn";
import type { OpenForm } from "./OpenForm";

/** Collects what the names in formulas, rules and texts stand for. */
export class FormulaInputs {
  constructor(readonly form: OpenForm) {}

  /** The values of the names in the text and of some extra names. Null when there are none. */
  getTplValues(text: string, extraNames: readonly string[] = []): FormulaData | null {
    const names = new Set([...namesIn(text), ...extraNames]);
    if (names.size === 0) return null;

    const data = new Map<string, FormulaInput>();
    for (const name of names) if (!name.startsWith("_")) data.set(name, this.#read(name));
    return data;
  }

  #read(name: string): FormulaInput {
    const { document, tempValues, repeaters, calculationEngine } = this.form;
    const variable = tempValues.get(name);
    if (variable) return variable;

    const pattern = removeKeyIndices(name);
    const source = repeaters.sourceOf(pattern) ?? pattern;
    const type = calculationEngine.getDataFieldType(source) ?? undefined;

    if (!name.includes(".") || !source.includes(".")) return { value: document.getValue(source, type) };
    if (name !== pattern) return { value: document.getValue(keyInRow(name, source), type) };
    const records = document.getRecords(source, false, type);
    if (source === name) return { records };
    return { records: records.map(({ k, v }) => ({ k: transferKey(k, name), v })) };
  }
}
