import { removeKeyIndices, transferKey } from "../../base/strings";
import type { FormulaData, FormulaInput } from "../calculation/bindRows";
import { keyInRow } from "./keyInRow";
import { namesIn } from "./namesIn";
import type { OpenForm } from "./OpenForm";

/** A name, and the one data key that it stands for when it isn't to mean all rows. */
type WantedNames = Map<string, string | undefined>;

/** Collects what the names in formulas, rules and texts stand for. */
export class FormulaInputs {
  constructor(readonly form: OpenForm) {}

  /**
   * The values of the names in the text and of some extra names. Null when there are none, or when the text has
   * nothing to do with the changed key.
   */
  getTplValues(text: string, changedKey?: string, extraNames: readonly string[] = []): FormulaData | null {
    const names = wantedNames(namesIn(text), extraNames, changedKey);
    if (names.size === 0) return null;

    const data = new Map<string, FormulaInput>();
    for (const [name, key] of names) if (!name.startsWith("_")) data.set(name, this.#read(name, key));
    return data;
  }

  #read(name: string, onlyKey?: string): FormulaInput {
    const { document, tempValues, repeaters, calculationEngine } = this.form;
    const variable = tempValues.get(name);
    if (variable) return variable;

    const pattern = removeKeyIndices(name);
    const source = repeaters.sourceOf(pattern) ?? pattern;
    const type = calculationEngine.getDataFieldType(source) ?? undefined;

    if (!name.includes(".") || !source.includes(".")) return { value: document.getValue(source, type) };
    if (name !== pattern) return { value: document.getValue(keyInRow(name, source), type) };
    if (onlyKey) {
      const value = document.getValue(keyInRow(onlyKey, source), type);
      return { records: [{ k: onlyKey, v: value }] };
    }
    const records = document.getRecords(source, false, type);
    if (source === name) return { records };
    return { records: records.map(({ k, v }) => ({ k: transferKey(k, name), v })) };
  }
}

function wantedNames(
  names: readonly string[],
  extraNames: readonly string[],
  changedKey: string | undefined,
): WantedNames {
  if (changedKey === undefined) return standingForThemselves([...names, ...extraNames]);

  const pattern = removeKeyIndices(changedKey);
  if (changedKey.endsWith(".")) {
    const isTouched = names.some((name) => name.startsWith(pattern) || name.startsWith(changedKey));
    return standingForThemselves(isTouched ? names : []);
  }
  const isTouched = names.some((name) =>
    [pattern, changedKey].some((key) => name === key || name.startsWith(`${key}-`)),
  );
  if (isTouched) return standingForThemselves([...names, ...extraNames]);
  if (extraNames.includes(changedKey)) return standingForThemselves([...names, changedKey]);
  if (extraNames.includes(pattern)) return standingForThemselves(names).set(pattern, changedKey);
  return new Map();
}

function standingForThemselves(names: readonly string[]): WantedNames {
  return new Map(names.map((name) => [name, undefined]));
}
