/*
 * Stores the admin's and the analyst's own example settings: a form group, a watchlist rule and
 * saved filters. Everything goes under the admin's tenant. The two functions don't depend on each
 * other, but both copy ids out of records, so users, templates and, for the filters, the catalog's
 * tags have to be stored first.
 */
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import type { Catalog } from "./seedCatalog.ts";
import type { Templates } from "./seedTemplates.ts";
import type { Users } from "./seedUsers.ts";

/** A group that its users can't change, and what the analyst wants to be notified about. */
export function seedOwnSettings(
  store: Store,
  { admin, analyst }: Users,
  { inspection, audit }: Templates,
): void {
  const { tenantId } = admin;
  store.formGroups.put({
    formGroupId: newId(),
    tenantId,
    name: "Certification Evidence",
    description: "Audits to show at the yearly review",
    isPublic: true,
    isManagedByAdmin: true,
    templateIds: [audit.templateId],
    userIds: [],
    userRoleIds: [],
    createdByUserId: admin.userId,
  });
  // The rule belongs to the analyst and is tied to the inspection template, whose data has the key
  // "lot". The limit is written with a strict ">", so it speaks of lots above 5000, not of 5000
  // itself.
  store.watchlistRules.put({
    watchlistRuleId: newId(),
    tenantId,
    userId: analyst.userId,
    templateId: inspection.templateId,
    restrictor: { segments: [{ data: [{ k: "lot", symbol: ">", v: 5000 }] }], isValid: true },
  });
}

/** What the administrator looks at every morning. */
export function seedFilters(
  store: Store,
  { admin }: Users,
  { inspection, audit }: Templates,
  { tags }: Catalog,
) {
  const filters = [
    { name: "Rejected", icon: "f071", tag: [tags.rejected.tagId] },
    { name: "Inspections", icon: "f0b1", template: [inspection.templateId] },
    { name: "Audits", icon: "f275", template: [audit.templateId] },
  ];
  // The position in the array becomes the stored index, 0 to 2, so reordering the array reorders
  // the filters. The spread adds either a tag or a template list, and the other one stays absent.
  for (const [index, filter] of filters.entries())
    store.savedFilters.put({
      queryId: newId(),
      tenantId: admin.tenantId,
      userId: admin.userId,
      index,
      search: "",
      ...filter,
    });
}
