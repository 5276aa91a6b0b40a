import { removeKeyIndices, transferKey } from "../../base/strings";
import type { DataEntry } from "../../data/documents/DataEntry";
import type { ConditionalStyle } from "../../data/templates/AbstractTemplate";
import type { Component, ConditionalRule } from "../../ui/Component";
import { AppMath } from "../calculation/AppMath";
import type { BoundExpression, FormulaData, FormulaInput } from "../calculation/bindRows";
import { isTable, takesValue } from "./controls";
import { NameIndex } from "./NameIndex";
import { namesIn } from "./namesIn";
import type { FormMode, OpenForm } from "./OpenForm";

interface Rule extends ConditionalRule {
  formula: string;
  fields: readonly string[];
}

const OWN_VALUE = /\bvalue\b/;

/** Lets the rules of a template decide how components look and what they let the user do. */
export class ConditionalStyles {
  readonly #rules: readonly Rule[];
  readonly #byName = new NameIndex<Rule>();
  /** Rules that look at what their own field holds. */
  readonly #byOwnValue = new Map<string, Rule[]>();

  constructor(readonly form: OpenForm) {
    this.#rules = form.template.conditionalStyles.map((rule, order) => ({
      order,
      formula: rule.rule,
      fields: rule.fields,
      style: rule.style,
      config: configFor(form.mode, rule.config),
    }));
    for (const rule of this.#rules) this.#register(rule);
  }

  /** Applies all rules to the whole form. */
  updateAll(): void {
    this.updateBelow("");
  }

  /** Applies all rules to what lies below a key path: to a new row, for example. */
  updateBelow(keyPath: string): void {
    const pattern = removeKeyIndices(keyPath);
    for (const rule of this.#rules) {
      for (const field of rule.fields) if (field.startsWith(pattern)) this.#apply(rule, field, keyPath);
    }
  }

  /** Applies the rules that read something of the changed keys. */
  update(changedKeys: ReadonlySet<string>): void {
    const touched = new Set<Rule>();
    for (const key of changedKeys) for (const rule of this.#byName.touchedBy(key)) touched.add(rule);
    for (const rule of touched) for (const field of rule.fields) this.#apply(rule, field);

    for (const key of changedKeys) {
      for (const rule of this.#byOwnValue.get(removeKeyIndices(key)) ?? []) {
        if (!touched.has(rule)) this.#apply(rule, removeKeyIndices(key), key);
      }
    }
  }

  #register(rule: Rule): void {
    for (const name of namesIn(rule.formula)) {
      this.#byName.add(name, rule);
      const source = this.form.repeaters.sourceOf(removeKeyIndices(name));
      if (source) this.#byName.add(source, rule);
    }
    if (!OWN_VALUE.test(rule.formula)) return;
    for (const field of rule.fields) {
      this.#byOwnValue.set(field, [...(this.#byOwnValue.get(field) ?? []), rule]);
    }
  }

  /** Applies a rule to a field in all its rows, or only to the keys that begin with the path. */
  #apply(rule: Rule, field: string, path = ""): void {
    if (!this.form.calculationEngine.isValid()) return;
    const data = this.#dataFor(rule, field);
    for (const [key, expression] of AppMath.bind(rule.formula, data, field)) {
      if (key.startsWith(path)) this.#applyAt(key, rule, expression);
    }
  }

  #applyAt(key: string, rule: Rule, expression: BoundExpression): void {
    const target = this.form.fields.getField(key) ?? this.#tableOf(key);
    if (!target) return;
    const result = AppMath.eval(expression, valueAt(target, key));
    const parts = key.split(".");
    if (result) target.setConditionalProperties(rule, result, parts, this.#linkedTo(target, key));
    else target.resetConditionalProperties(rule, parts);
  }

  #tableOf(cellKey: string): Component | undefined {
    const container = this.form.fields.getRow(cellKey)?.container;
    return isTable(container) ? container : undefined;
  }

  #linkedTo(target: Component, key: string): Component | undefined {
    const linkKey = target.get("linkKey");
    return typeof linkKey === "string" ? this.form.fields.getField(transferKey(key, linkKey)) : undefined;
  }

  /** What the rule reads, with an entry for every place where the field stands, also where the document has none. */
  #dataFor({ formula }: Rule, field: string): FormulaData {
    const ownData = field.endsWith(".") ? [] : [field];
    const data = new Map(this.form.inputs.getTplValues(formula, undefined, ownData));
    data.set(field, withBlanks(data.get(field), this.form.fields.keysOf(field), field));
    return data;
  }
}

function withBlanks(input: FormulaInput | undefined, keys: readonly string[], field: string): FormulaInput {
  if (!field.includes(".")) return input ?? { value: null };
  const records: readonly DataEntry[] = input && "records" in input ? input.records : [];
  const filled = new Set(records.map(({ k }) => k));
  const blanks = keys.filter((key) => !filled.has(key)).map((k) => ({ k, v: null }));
  return { records: [...records, ...blanks] };
}

function valueAt(target: Component, key: string): unknown {
  if (isTable(target)) return target.getCellValue(key);
  return takesValue(target) ? target.getValue() : null;
}

/** The designer shows what a rule would hide; for paper a rule has a setting of its own. */
function configFor(mode: FormMode, config: ConditionalStyle["config"]): ConditionalRule["config"] {
  if (config && mode === "design") {
    const { hidden, skip, ...others } = config;
    return others;
  }
  if (config && "hideOnPrint" in config && mode === "print") {
    const { hideOnPrint, ...others } = config;
    return { ...others, hidden: hideOnPrint };
  }
  return config;
}
