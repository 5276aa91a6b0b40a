import type { AccessRestriction, Template } from "../records/Template.ts";
import type { Store } from "../store/openStore.ts";
import { restrictionsOf, withRestrictions } from "../store/restrictionFor.ts";

/**
 * What a template hid by a role or tag that is gone, it hides from everybody and in all documents: those settings of a
 * withdrawn template that nobody can change any more, and those of companies that didn't decide about it. One that is only
 * withdrawn from partners goes on hiding at its keeper.
 */
export function closeSettings({ templates }: Store, id: string, keeperId?: string): void {
  for (const template of templates.where(({ tenantId }) => tenantId !== keeperId))
    if (restrictionsOf(template).flatMap(namesIn).includes(id))
      templates.put(closedWhere(template, (name) => name === id));
}

/** A deleted template as it comes back. The roles and tags by which it hid something can be gone by now, too. */
export function withoutLostNames({ tags, roles }: Store, template: Template): Template {
  return closedWhere(template, (name) => !tags.get(name) && !roles.get(name));
}

function closedWhere(template: Template, fits: (name: string) => boolean): Template {
  const forAll = { tagIds: [], notTagIds: [], userRoleIds: [], notUserRoleIds: [] };
  return withRestrictions(template, (each) => (namesIn(each).some(fits) ? { ...each, ...forAll } : each));
}

/** The roles and tags on which a restriction depends. */
export function namesIn({ tagIds, notTagIds, userRoleIds, notUserRoleIds }: AccessRestriction): string[] {
  return [tagIds, notTagIds, userRoleIds, notUserRoleIds].flat().filter((name) => typeof name === "string");
}
