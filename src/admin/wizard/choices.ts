import { Data } from "../../base/reference/Data";
import type { Role } from "../../data/roles/Role";
import type { Template } from "../../data/templates/Template";
import type { Named } from "../../ui/grid/columns/Names";

// What an organization can be given, by the wizard and by the batch import alike.

export const tiers = [1, 2, 3, 4, 5].map((v) => ({ t: `Tier ${v}`, v }));

/** Given to a user directly. Every other role comes with a template. */
const fixedRoles = ["Admin"];

export type OfferedTemplate = Pick<Template, "templateId" | "syncSettings">;
export type OfferedRole = Pick<Role, "roleId" | "name" | "templateIds" | "syncInject">;

/** Empty for a value that is no category. */
export function categoryText(category: unknown): string {
  return Data.clientCategories.find(({ v }) => v === category)?.t ?? "";
}

/** Whether a template is shared with partners of a category; without one, with any. */
export function isOffered({ syncSettings }: OfferedTemplate, category: string | undefined): boolean {
  return syncSettings.some(
    ({ categories }) => !category || !categories?.length || categories.includes(category),
  );
}

/** The fixed roles, and those that partners get with these templates. */
export function rolesFor(templateIds: readonly string[], roles: readonly OfferedRole[]): Named[] {
  const shared = roles.filter(
    (role) => role.syncInject && role.templateIds.some((id) => templateIds.includes(id)),
  );
  return [
    ...fixedRoles.map((name) => ({ value: name, name })),
    ...shared.map(({ roleId = "", name = "" }) => ({ value: roleId, name })),
  ];
}

/** A user's roles as the server takes them. */
export function splitRoles(roleIds: readonly string[]) {
  return {
    roles: roleIds.filter((id) => fixedRoles.includes(id)),
    originTemplatesRoleIds: roleIds.filter((id) => !fixedRoles.includes(id)),
  };
}
