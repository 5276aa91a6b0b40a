import { AppMath } from "../../base/calculation/AppMath";
import type { BoundExpression, FormulaData, FormulaInput } from "../../base/calculation/bindRows";
import { NameIndex } from "../../base/calculation/NameIndex";
import { namesIn } from "../../base/calculation/namesIn";
import { RowSet } from "../../base/calculation/RowSet";
import { isRepeated, outerRow } from "../../base/calculation/rowsOfKeys";
import type { DataEntry } from "../../base/entries/DataEntry";
import { removeKeyIndices, transferKey } from "../../base/text/strings";
import type { ConditionalStyle } from "../../data/templates/AbstractTemplate";
import type { Component, ConditionalRule } from "../../ui/Component";
import { takesValue } from "../controls/kinds";
import { Table } from "../controls/tables/Table";
import type { FormMode, OpenForm } from "./OpenForm";

interface Rule extends ConditionalRule {
  formula: string;
  /** Whether the formula reads "value", that of the field which it decides about. */
  readsValue: boolean;
}

/** A field that a rule decides about. */
interface Target {
  rule: Rule;
  field: string;
}

const OWN_VALUE = /\bvalue\b/;

/** Lets the rules of a template decide how components look and what they let the user do. */
export class ConditionalStyles {
  readonly #targets: readonly Target[];
  readonly #index = new NameIndex<Target>(({ rule, field }) =>
    this.form.inputs.readsOwnRowOnly(rule.formula, field),
  );

  constructor(readonly form: OpenForm) {
    this.#targets = form.template.conditionalStyles.flatMap(
      ({ rule: formula, fields, style, config }, order) => {
        const rule: Rule = {
          order,
          formula,
          readsValue: OWN_VALUE.test(formula),
          style,
          config: configFor(form.mode, config),
        };
        return fields.map((field) => ({ rule, field }));
      },
    );
    for (const target of this.#targets) this.#register(target);
  }

  /** Applies all rules to the whole form. */
  updateAll(): void {
    for (const target of this.#targets) this.#apply(target);
  }

  /** Applies all rules to what lies below a key path: to a new row, for example. */
  updateBelow(keyPath: string): void {
    const pattern = removeKeyIndices(keyPath);
    const row = outerRow(keyPath);
    const rows = row === undefined ? RowSet.all() : new RowSet().add(row);
    for (const target of this.#targets) {
      if (target.field.startsWith(pattern)) this.#apply(target, rows, keyPath);
    }
  }

  /** Applies the rules that read something of the changed keys. */
  update(changedKeys: Iterable<string>): void {
    if (!this.form.pages) return; // Once the pages are there, all rules are applied.
    const touched = new Map<Target, RowSet>();
    for (const key of changedKeys) this.#index.touch(key, touched);
    for (const [target, rows] of touched) this.#apply(target, rows);
  }

  /**
   * To be called before a key's value changes: makes the deferred rows whose settings depend on it. A list drops
   * its choice when its filter changes, but keeps it under the filter that it is made with.
   */
  beforeChange(dataKey: string): void {
    if (!this.form.deferredRows.areWaiting) return;
    const touched = new Map<Target, RowSet>();
    this.#index.touch(dataKey, touched);
    for (const [{ rule, field }, rows] of touched) {
      if (Object.keys(rule.config ?? {}).length > 0) this.form.deferredRows.makeRowsOf(field, rows);
    }
  }

  #register(target: Target): void {
    const { rule, field } = target;
    for (const name of namesIn(rule.formula)) {
      this.#index.add(name, target);
      const source = this.form.repeaters.sourceOf(removeKeyIndices(name));
      if (source) this.#index.add(source, target);
    }
    if (rule.readsValue) this.#index.add(field, target);
  }

  /** Applies a rule to a field in all its rows or in some, or only to the keys that begin with the path. */
  #apply({ rule, field }: Target, touchedRows = RowSet.all(), path = ""): void {
    if (!this.form.calculationEngine.isValid()) return;
    const rows = isRepeated(field) ? this.form.deferredRows.madeOf(field, touchedRows) : RowSet.all();
    for (const [key, expression] of AppMath.bind(rule.formula, this.#dataFor(rule, field, rows), field)) {
      if (key.startsWith(path)) this.#applyAt(key, rule, expression);
    }
  }

  #applyAt(key: string, rule: Rule, expression: BoundExpression): void {
    const target = this.form.fields.getFieldOrTable(key);
    if (!target) return;
    const result = AppMath.eval(expression, rule.readsValue ? valueAt(target, key) : null);
    const parts = key.split(".");
    if (result) target.setConditionalProperties(rule, result, parts, this.#linkedTo(target, key));
    else target.resetConditionalProperties(rule, parts);
  }

  #linkedTo(target: Component, key: string): Component | undefined {
    const linkKey = target.get("linkKey");
    return typeof linkKey === "string" ? this.form.fields.getField(transferKey(key, linkKey)) : undefined;
  }

  /** What the rule reads, with an entry for every place where the field stands, also where the document has none. */
  #dataFor({ formula }: Rule, field: string, rows: RowSet): FormulaData {
    const ownData = field.endsWith(".") ? [] : [field];
    const data = new Map(this.form.inputs.getTplValues(formula, ownData, rows));
    data.set(field, withBlanks(data.get(field), this.form.fields.keysOf(field, rows), field));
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
  if (target instanceof Table) return target.getCellValue(key);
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
