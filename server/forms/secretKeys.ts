import type { Role } from "../records/records.ts";
import type { Template } from "../records/Template.ts";
import type { Caller } from "../session/Caller.ts";
import { keysIn } from "../store/meetsConditions.ts";
import { RestrictedValues } from "../store/RestrictedValues.ts";
import { possibleRestriction, tagCondition } from "../store/restrictionFor.ts";
import type { SecretKeys } from "../store/sql.ts";

/**
 * The keys in a role's conditions that a partner's template hides from the caller. Whoever sets up roles could read the
 * values by guessing. The conditions of a role that came from the partner are the partner's own.
 */
export function secretKeys(
  { restrictor, syncInjectOriginId }: Role,
  template: Template | undefined,
  caller: Caller,
): SecretKeys | undefined {
  if (!template || template.tenantId === caller.tenantId || syncInjectOriginId) return undefined;
  const restriction = possibleRestriction(template, caller);
  if (!restriction) return undefined;
  const values = RestrictedValues.of(template, restriction);
  const named = restrictor?.segments?.flatMap(({ data }) => data.flatMap(keysIn)) ?? [];
  const hidden = named.filter((key) => values.isWithheld(key));
  if (!hidden.length) return undefined;
  return {
    fields: hidden.filter((key) => values.hasField(key)),
    others: hidden.filter((key) => !values.hasField(key)),
    ...tagCondition(restriction),
  };
}
