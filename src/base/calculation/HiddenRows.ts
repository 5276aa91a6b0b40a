import { AppMath } from "./AppMath";
import type { DerivingForm } from "./Derived";
import type { RowSet } from "./RowSet";
import { bindRule, namesOf, type RuledField } from "./rules";

/** Finds the rows of a table that the rules hide: a rule for a single cell takes its whole row away. */
export class HiddenRows {
  readonly #hiding: readonly RuledField[];

  /** @param path the table's key without row indices, and a dot: "rooms.tbl." */
  constructor(
    readonly form: DerivingForm,
    readonly path: string,
  ) {
    this.#hiding = form.rules.filter(
      ({ rule, field }) =>
        rule.config && "hidden" in rule.config && field.startsWith(path) && !field.includes(".", path.length),
    );
  }

  /** What decides about the rows. */
  get names(): readonly string[] {
    return this.#hiding.flatMap(namesOf);
  }

  /** Those of the rows that are hidden, each by its own path such as "rooms.1.tbl.3.". */
  among(rowPaths: readonly string[], rows: RowSet): Set<string> {
    const { inputs } = this.form;
    const hidden = new Map<string, boolean>();
    for (const ruled of this.#hiding) {
      const { rule, field } = ruled;
      const places = rowPaths.map((path) => path + field.slice(this.path.length));
      for (const [key, expression] of bindRule(ruled, inputs, places, rows)) {
        const result = AppMath.eval(expression, rule.readsValue ? inputs.valueAt(key) : null);
        if (result) hidden.set(key, Boolean(rule.config?.hidden ?? result));
      }
    }
    const keys = [...hidden].flatMap(([key, isHidden]) => (isHidden ? [key] : []));
    return new Set(keys.map((key) => key.slice(0, key.lastIndexOf(".") + 1)));
  }
}
