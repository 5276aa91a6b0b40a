import { onceFor } from "../../src/base/values/onceFor.ts";
import type { Template } from "../records/Template.ts";
import type { FormTable, HidingRule } from "../store/FormTable.ts";
import type { HiddenKeys } from "../store/FormTexts.ts";
import { partnershipsOf } from "../store/partnerNotes.ts";
import { RestrictedValues } from "../store/RestrictedValues.ts";
import { possibleRestriction, tagCondition } from "../store/restrictionFor.ts";
import { allOf, anyOf, not, type Sql } from "../store/sql.ts";
import type { FormAccess } from "./FormAccess.ts";

/** Conditions on values that pass over what is hidden from the caller, who could otherwise read it by guessing. */
export class FormSearch {
  readonly #forms: FormTable;
  readonly #hiding: { rule: HidingRule; values: RestrictedValues }[];
  /** `HiddenKeys` by template, as JSON. */
  readonly #hiddenKeys: string;

  constructor({ store, caller }: FormAccess) {
    // A company has no documents of other templates than its own and its partners'.
    const companies = new Set([caller.tenantId, ...partnershipsOf(store, caller.tenantId).keys()]);
    const found = store.templates
      .where(({ tenantId }) => companies.has(tenantId))
      .flatMap((template) => {
        const restriction = possibleRestriction(template, caller);
        const values = RestrictedValues.of(template, restriction);
        if (!restriction || !values.hidesAny) return [];
        const rule = { templateId: template.templateId, ...tagCondition(restriction) };
        return [{ rule, values, keys: hiddenKeysIn(template)(values) }];
      });
    this.#forms = store.forms;
    this.#hiding = found;
    this.#hiddenKeys = `{${found.map(({ rule, keys }) => `${JSON.stringify(rule.templateId)}:${keys}`).join()}}`;
  }

  holds(pattern: string): Sql {
    const { texts } = this.#forms;
    const holds = texts.holds(pattern);
    if (!this.#hiding.length) return holds;
    const rules = this.#hiding.map(({ rule }) => rule);
    const isOpen = not(this.#forms.hidesValues(rules));
    return allOf([holds, anyOf([isOpen, texts.holdsInOpen(pattern, this.#hiddenKeys)])]);
  }

  /** A condition on one field, which no document meets in which the field is hidden. */
  onField(key: string, condition: Sql): Sql {
    const rules = this.#hiding.filter(({ values }) => values.isOutOfSight(key)).map(({ rule }) => rule);
    return rules.length ? allOf([not(this.#forms.hidesValues(rules)), condition]) : condition;
  }
}

/** `HiddenKeys` as JSON. */
const hiddenKeysIn = onceFor(({ keyMap }: Template) =>
  onceFor((values: RestrictedValues) =>
    JSON.stringify(describe(values, [...keyMap.map(({ key }) => key), ...values.levels.keys()])),
  ),
);

function describe(values: RestrictedValues, fields: string[]): HiddenKeys {
  const { hidesTheRest } = values;
  const hidden: HiddenKeys = { beginnings: {}, hidesTheRest };
  for (const key of fields) {
    const isHidden = values.isOutOfSight(key);
    hidden.beginnings[`${key}-`] = isHidden;
    // Columns that were taken out, and their totals.
    if (isHidden !== hidesTheRest) hidden.beginnings[`${key}.`] ??= isHidden;
    if (isHidden && key.includes(".")) hidden.beginnings[`${key.replace(/\.([^.]*)$/s, "-$1")}-`] ??= true;
  }
  return hidden;
}
