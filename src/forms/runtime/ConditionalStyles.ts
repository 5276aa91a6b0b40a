import { AppMath } from "../../base/calculation/AppMath";
import type { BoundExpression } from "../../base/calculation/bindRows";
import { NameIndex } from "../../base/calculation/NameIndex";
import { RowSet } from "../../base/calculation/RowSet";
import { isRepeated, outerRow, partAround } from "../../base/calculation/rowsOfKeys";
import { bindRule, namesOf, type RuledField } from "../../base/calculation/rules";
import { removeKeyIndices, transferKey } from "../../base/text/strings";
import type { Component } from "../../ui/Component";
import type { BaseField } from "../../ui/fields/BaseField";
import { takesValue } from "../controls/kinds";
import { Table } from "../controls/tables/Table";
import type { OpenForm } from "./OpenForm";

/** What a rule takes away from whoever types in its target, or in something there. */
const locks = ["hidden", "readOnly", "disabled"];

/** A filter that no item of any list fits. */
const NOTHING = Symbol("nothing");

/**
 * Lets the rules of a template decide how components look and what they let the user do. Nobody's field is hidden or
 * locked while they type in it: "1" may become "12". Such rules wait until it is left.
 */
export class ConditionalStyles {
  /** The field that was typed in last. */
  #typedIn: BaseField | undefined;
  /** Rules that wait until a field is left, and the rows in which they do. */
  readonly #waiting = new Map<RuledField, RowSet>();
  readonly #index = new NameIndex<RuledField>((ruled) =>
    this.form.inputs.readsOwnRowOnly(namesOf(ruled), ruled.field),
  );

  constructor(readonly form: OpenForm) {
    for (const ruled of form.rules) this.#register(ruled);
  }

  /** Applies all rules to the whole form. */
  updateAll(): void {
    for (const target of this.form.rules) this.#apply(target);
  }

  /** Applies all rules to what lies below a key path: to a new row, for example. */
  updateBelow(keyPath: string): void {
    const pattern = removeKeyIndices(keyPath);
    const rows = new RowSet().add(outerRow(keyPath));
    for (const target of this.form.rules) {
      if (target.field.startsWith(pattern)) this.#apply(target, rows, keyPath);
    }
  }

  /** Applies the rules that read something of the changed keys. */
  update(changedKeys: Iterable<string>): void {
    if (!this.form.pages) return; // Once the pages are there, all rules are applied.
    const touched = new Map<RuledField, RowSet>();
    for (const key of changedKeys) this.#index.touch(key, touched);
    for (const [target, rows] of touched) this.#apply(target, rows);
  }

  /**
   * To be called before a key's value changes: makes the deferred rows whose settings depend on it. A list drops
   * its choice when its filter changes, but keeps it under the filter that it is made with.
   */
  beforeChange(dataKey: string): void {
    if (!this.form.deferredRows.areWaiting) return;
    const touched = new Map<RuledField, RowSet>();
    this.#index.touch(dataKey, touched);
    for (const [{ rule, field }, rows] of touched) {
      if (Object.keys(rule.config ?? {}).length > 0) this.form.deferredRows.makeRowsOf(field, rows);
    }
  }

  onChange(field: BaseField): void {
    if (field.isTypedIn) this.#typedIn = field; // others follow it
  }

  /**
   * A choice goes, as its list is filtered anew. What was chosen from the lists that it filters goes with it: once it is gone,
   * they offer everything again.
   */
  onLeftOut(dataKey = ""): void {
    for (const ruled of this.form.rules) {
      const { field, rule } = ruled;
      if (rule.config?.filterValue !== null || !namesOf(ruled).includes(removeKeyIndices(dataKey))) continue;
      const key = transferKey(dataKey, field);
      const target = this.form.fields.getFieldOrTable(key);
      target?.setConditionalProperties(rule, NOTHING, key.split("."));
      target?.resetConditionalProperties(rule, key.split("."));
    }
  }

  onLeave(): void {
    if (this.#waiting.size === 0) return;
    this.form.values.flush(); // what was typed last counts
    this.form.changes.during(() => this.applyWaiting());
  }

  /** What was typed counts as it is. */
  applyWaiting(): void {
    const waiting = [...this.#waiting];
    this.#waiting.clear();
    this.#typedIn = undefined;
    this.form.changes.follow(() => {
      for (const [ruled, rows] of waiting) this.#apply(ruled, rows);
    });
  }

  #register(ruled: RuledField): void {
    const { inputs, repeaters } = this.form;
    const names = namesOf(ruled);
    for (const name of names) {
      this.#index.add(name, ruled);
      const source = repeaters.sourceOf(removeKeyIndices(name));
      if (source) this.#index.add(source, ruled);
    }
    const rows = partAround(ruled.field);
    if (rows && !inputs.readsOwnRowOnly(names, ruled.field)) this.#index.add(rows, ruled);
  }

  /** Applies a rule to a field in all its rows or in some, or only to the keys that begin with the path. */
  #apply(ruled: RuledField, touchedRows = RowSet.all(), path = ""): void {
    const { calculationEngine, deferredRows, fields, inputs } = this.form;
    if (!calculationEngine.isValid()) return;
    const { field } = ruled;
    const rows = isRepeated(field) ? deferredRows.madeOf(field, touchedRows) : RowSet.all();
    for (const [key, expression] of bindRule(ruled, inputs, fields.keysOf(field, rows), rows)) {
      if (key.startsWith(path)) this.#applyAt(key, ruled, expression);
    }
  }

  #applyAt(key: string, ruled: RuledField, expression: BoundExpression): void {
    const { rule } = ruled;
    const target = this.form.fields.getFieldOrTable(key);
    if (!target) return;
    if (locks.some((name) => name in (rule.config ?? {})) && this.#isTypedIn(target)) {
      const rows = this.#waiting.get(ruled) ?? new RowSet();
      this.#waiting.set(ruled, rows.add(outerRow(key)));
      return;
    }
    const result = AppMath.eval(expression, rule.readsValue ? valueAt(target, key) : null);
    const parts = key.split(".");
    if (result) target.setConditionalProperties(rule, result, parts, this.#linkedTo(target, key));
    else target.resetConditionalProperties(rule, parts);
  }

  #isTypedIn(target: Component): boolean {
    const field = this.#typedIn;
    return Boolean(field?.isTypedIn && (field === target || field.up((around) => around === target)));
  }

  #linkedTo(target: Component, key: string): Component | undefined {
    const linkKey = target.get("linkKey");
    return typeof linkKey === "string" ? this.form.fields.getField(transferKey(key, linkKey)) : undefined;
  }
}

function valueAt(target: Component, key: string): unknown {
  if (target instanceof Table) return target.getCellValue(key);
  return takesValue(target) ? target.getValue() : null;
}
