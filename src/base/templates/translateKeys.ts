import { removeKeyIndices, transferKey } from "../text/strings";
import { onceFor } from "../values/onceFor";
import type { KeyMapRow } from "./KeyMapRow";

/** Keys are what documents store, names are what people read. */
export type KeyField = "key" | "name";

/** Part of a template's calculations: a variable has a name in braces, a calculated field its key. */
export interface Calculation {
  type?: string | null;
  formula?: string;
  display?: string;
}

const BRACED = /\{([^{}]+)\}/g;
/** Parts that begin with a letter, joined either all by dots or all by row indices. */
const KEY_PATH = /^\p{L}[^.]*(?:(?:\.\p{L}[^.]*)*|(?:\.\d+\.\p{L}[^.]*)*)$/u;

const noVariables: readonly string[] = [];

/** The key in the other field's words; unchanged when the schema lacks it. Row indices can be kept or dropped. */
export function translateKey(
  keyMap: readonly KeyMapRow[],
  key: string,
  from: KeyField,
  to: KeyField,
  keepIndices: boolean,
): string {
  const bare = removeKeyIndices(key);
  const translation = indexOf(keyMap)[from].get(bare)?.[to];
  if (!translation) return keepIndices ? key : bare;
  return keepIndices ? transferKey(key, translation) : translation;
}

/**
 * The formula with every reference translated; what the schema lacks stays as written. No reference changes its
 * meaning: a name is shown only if it leads back.
 */
export function translateFormula<F extends string | null | undefined>(
  keyMap: readonly KeyMapRow[],
  formula: F,
  to: KeyField,
  variables: readonly string[] = noVariables,
): F | string {
  if (!formula) return formula;
  const words = wordsIn(keyMap)(variables);
  const toKey = (reference: string) => {
    const key = words.get(removeKeyIndices(reference));
    return key ? transferKey(reference, key) : reference;
  };
  const toName = (reference: string) => {
    const name = translateKey(keyMap, reference, "key", "name", true);
    return toKey(name) === reference ? name : reference;
  };
  return replaceReferences(formula, to === "key" ? toKey : toName);
}

/**
 * What people call each field by, with its key: its name, also where that is another field's key. But a field without a name
 * of its own is called by its key, and variables keep theirs: another one with that name is then called by its key, too.
 */
const wordsIn = onceFor((fields: readonly KeyMapRow[]) =>
  onceFor((variables: readonly string[]): ReadonlyMap<string, string> => {
    const words = new Map<string, string>();
    for (const { key, name } of fields) if (name && !words.has(name)) words.set(name, key);
    const unnamed = fields.filter(({ key, name }) => words.get(name ?? "") !== key);
    const claimed = [...variables, ...unnamed.map(({ key }) => key)];
    for (const word of claimed) {
      const other = words.get(word);
      words.set(word, word);
      if (other && other !== word) claimed.push(other);
    }
    return words;
  }),
);

/** The text with something else in each pair of braces. */
export function replaceReferences(text: string, replace: (reference: string) => string): string {
  return text.replace(BRACED, (_, reference: string) => `{${replace(reference)}}`);
}

/** Whether a formula may use the variable: it names a stored value or a calculated variable. */
export function isValidFormulaVariable(
  keyMap: readonly KeyMapRow[],
  calculations: readonly Calculation[],
  variable: string,
): boolean {
  const bare = (KEY_PATH.test(variable) ? removeKeyIndices(variable) : variable).replace(/-$/, "");
  const { key, name } = indexOf(keyMap);
  return (
    key.has(bare) ||
    key.has(bare.replace(/-display$/, "")) ||
    name.has(bare) ||
    getCalculationVariables(calculations).includes(bare)
  );
}

/** The names of the variables that a template's calculations fill. */
export const getCalculationVariables = onceFor((calculations: readonly Calculation[]): readonly string[] =>
  calculations
    .filter(({ type }) => type === "variable")
    .flatMap(({ display }) => [...(display ?? "").matchAll(BRACED)].map(([, name]) => name)),
);

/** Finds rows by key and by name, made once for each schema: formulas are checked on every keystroke. */
const indexOf = onceFor((keyMap: readonly KeyMapRow[]) => {
  const made = { key: new Map<string, KeyMapRow>(), name: new Map<string, KeyMapRow>() };
  for (const row of keyMap) {
    if (!made.key.has(row.key)) made.key.set(row.key, row);
    if (row.name && !made.name.has(row.name)) made.name.set(row.name, row);
  }
  return made;
});
