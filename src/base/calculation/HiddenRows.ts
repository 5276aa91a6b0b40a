import { groupBy } from "../values/groupBy";
import type { DerivingForm } from "./Derived";
import type { RowSet } from "./RowSet";
import { namesOf, type RuledField, settingsByRules } from "./rules";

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
    const found = Array.from(
      groupBy(this.#hiding, ({ field }) => field),
      ([field, rules]) => {
        const places = rowPaths.map((path) => path + field.slice(this.path.length));
        return [...settingsByRules(rules, this.form.inputs, places, rows)];
      },
    );
    const hidden = found.flat().flatMap(([place, settings]) => (settings.hidden ? place : []));
    return new Set(hidden.map((place) => place.slice(0, place.lastIndexOf(".") + 1)));
  }
}
