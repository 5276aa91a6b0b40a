import { allOf, anyOf, not, type Sql } from "../store/sql.ts";
import { possibleRestriction, tagCondition } from "../templates/restrictionFor.ts";
import type { FormAccess } from "./FormAccess.ts";
import type { FormTable } from "./FormTable.ts";
import { RestrictedValues } from "./RestrictedValues.ts";

interface Hidden {
  /** The documents in which the values are hidden. */
  where: Sql;
  values: RestrictedValues;
  /** Which of the known keys are hidden. */
  keys: Record<string, boolean>;
}

/** Conditions on values that pass over what is hidden from the caller, who could otherwise read it by guessing. */
export class FormSearch {
  readonly #forms: FormTable;
  readonly #hidden: Hidden[];

  constructor({ store: { forms, templates }, caller }: FormAccess) {
    this.#forms = forms;
    this.#hidden = templates.all().flatMap((template) => {
      const restriction = possibleRestriction(template, caller);
      if (!restriction) return [];
      const values = RestrictedValues.of(template, restriction);
      const known = [...template.keyMap.map(({ key }) => key), ...values.levels.keys()];
      const keys = Object.fromEntries(known.map((key) => [key, values.isHidden(key)]));
      if (!values.hidesTheRest && !Object.values(keys).includes(true)) return [];
      const { wanted, unwanted } = tagCondition(restriction);
      const where = allOf([
        forms.has("template", [template.templateId]),
        ...(wanted.length ? [forms.has("tag", wanted)] : []),
        not(forms.has("tag", unwanted)),
      ]);
      return [{ where, values, keys }];
    });
  }

  holds(word: string): Sql {
    const isSeen = this.#hidden.map(({ where, values, keys }) =>
      anyOf([not(where), this.#forms.holdsInOpen(word, keys, values.hidesTheRest)]),
    );
    return allOf([this.#forms.holds(word), ...isSeen]);
  }

  /** A condition on one field, which no document meets in which the field is hidden. */
  onField(key: string, condition: Sql): Sql {
    const hiding = this.#hidden.filter(({ values }) => values.isHidden(key)).map(({ where }) => where);
    return allOf([not(anyOf(hiding)), condition]);
  }
}
