import type { Caller } from "../session/Caller.ts";
import type { Role } from "../store/records.ts";
import { possibleRestriction } from "../templates/restrictionFor.ts";
import type { Template } from "../templates/Template.ts";
import { RestrictedValues } from "./RestrictedValues.ts";

/**
 * The keys in a role's conditions that a partner's template hides from the caller. They must not count: whoever sets up
 * roles could read the values by guessing. The conditions of a role that came from the partner are the partner's own.
 */
export function secretKeys(
  { restrictor, syncInjectOriginId }: Role,
  template: Template | undefined,
  caller: Caller,
): string[] {
  if (!template || template.tenantId === caller.tenantId || syncInjectOriginId) return [];
  const hidden = RestrictedValues.of(template, possibleRestriction(template, caller));
  const conditions = restrictor?.segments?.flatMap(({ data }) => data) ?? [];
  const named = conditions.flatMap(({ k, v }) => [k, ...(/^\{(.+)\}$/.exec(String(v))?.slice(1) ?? [])]);
  return named.filter((key) => hidden.isHidden(key));
}
