import type { DataEntry } from "../entries/DataEntry";
import { AppMath } from "./AppMath";
import type { BoundExpression, FormulaInput } from "./bindRows";
import type { FormulaInputs } from "./FormulaInputs";
import { namesIn } from "./namesIn";
import type { RowSet } from "./RowSet";

/** While the rule is true for one of the fields, it gets this style and these settings. */
export interface ConditionalStyle {
  rule: string;
  fields: string[];
  style: Record<string, unknown>;
  config: Record<string, unknown>;
}

/** Where a document is shown: the designer shows what a rule would hide; for paper a rule has a setting of its own. */
export type Medium = "screen" | "design" | "print";

interface Rule {
  /** The rule's place among those of the template: where two name the same thing, the later one wins. */
  order: number;
  formula: string;
  /** Whether the formula reads "value", that of the field which it decides about. */
  readsValue: boolean;
  style?: Readonly<Record<string, unknown>>;
  config?: Readonly<Record<string, unknown>>;
}

/** A field that a rule decides about: the key of a value or, with a dot at its end, of a table's rows. */
export interface RuledField {
  rule: Rule;
  field: string;
}

const OWN_VALUE = /\bvalue\b/;

export function readRules(styles: readonly ConditionalStyle[], medium: Medium): RuledField[] {
  return styles.flatMap(({ rule: formula = "", fields = [], style, config }, order) => {
    const readsValue = OWN_VALUE.test(formula);
    const rule = { order, formula, readsValue, style, config: configFor(medium, config) };
    return fields.map((field) => ({ rule, field }));
  });
}

/** Whether a rule decides about what is seen, and not only about its looks. */
export function canHide({ config = {} }: Pick<Rule, "config">): boolean {
  return "hidden" in config || "skip" in config;
}

/** The names that a rule reads when it decides about the field. */
export function namesOf({ rule, field }: RuledField): readonly string[] {
  return rule.readsValue ? [...namesIn(rule.formula), field] : namesIn(rule.formula);
}

/** The rule with the values of each place where its field stands, also where the document has none. */
export function bindRule(
  { rule, field }: RuledField,
  inputs: FormulaInputs,
  places: readonly string[],
  rows?: RowSet,
): Map<string, BoundExpression> {
  const ownData = field.endsWith(".") ? [] : [field];
  const data = new Map(inputs.valuesOfAll([...namesIn(rule.formula), ...ownData], rows));
  data.set(field, withBlanks(data.get(field), places, field));
  return AppMath.bind(rule.formula, data, field);
}

/** What the rules for one field make of its settings, at each place where any of them holds. */
export function settingsByRules(
  rules: readonly RuledField[],
  inputs: FormulaInputs,
  places: readonly string[],
  rows: RowSet,
): Map<string, Record<string, unknown>> {
  const found = new Map<string, Record<string, unknown>>();
  for (const ruled of rules) {
    const { config = {}, readsValue } = ruled.rule;
    for (const [place, expression] of bindRule(ruled, inputs, places, rows)) {
      const result = AppMath.eval(expression, readsValue ? inputs.valueAt(place) : null);
      if (!result) continue;
      const given = Object.entries(config).map(([name, value]) => [name, value ?? result]);
      found.set(place, Object.assign(found.get(place) ?? {}, Object.fromEntries(given)));
    }
  }
  return found;
}

function withBlanks(input: FormulaInput | undefined, places: readonly string[], field: string): FormulaInput {
  if (!field.includes(".")) return input ?? { value: null };
  const records: readonly DataEntry[] = input && "records" in input ? input.records : [];
  const filled = new Set(records.map(({ k }) => k));
  const blanks = places.filter((key) => !filled.has(key)).map((k) => ({ k, v: null }));
  return { records: [...records, ...blanks] };
}

function configFor(medium: Medium, config: ConditionalStyle["config"]): Rule["config"] {
  if (config && medium === "design") {
    const { hidden, skip, ...others } = config;
    return others;
  }
  if (config && "hideOnPrint" in config && medium === "print") {
    const { hideOnPrint, ...others } = config;
    return { ...others, hidden: hideOnPrint };
  }
  return config;
}
