/*
 * Stores the tags, attachment types and document groups of the outfitter's company. Small helpers
 * fill in the fields that most records leave at their defaults. Only the four named tags and the
 * season's group are returned, for later seeding steps that put them on documents; the other
 * records are just there to be found in the store.
 */
import type { Tag } from "../records/records.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import type { Companies } from "./seedCompanies.ts";
import type { Roles } from "./seedRoles.ts";
import type { Users } from "./seedUsers.ts";

/** The labels, types and groups that documents get. */
export function seedCatalog(
  store: Store,
  { outfitter: { tenantId } }: Companies,
  roles: Roles,
  { admin, inspector }: Users,
) {
  // The given members are spread last, so they override the defaults: "Approved" replaces the
  // empty userRoleIds with the manager's role.
  const tag = (members: Pick<Tag, "name"> & Partial<Tag>) =>
    store.tags.put({
      tagId: newId(),
      tenantId,
      divs: [],
      templateIds: [],
      userRoleIds: [],
      authorizations: [],
      ...members,
    });
  const managers = [roles.manager.roleId];
  const tags = {
    approved: tag({
      name: "Approved",
      group: "Decision",
      bgColor: "#2E7D32",
      userRoleIds: managers,
      lockForm: true,
    }),
    rejected: tag({ name: "Rejected", group: "Decision", bgColor: "#C62828", userRoleIds: managers }),
    review: tag({
      name: "In Review",
      group: "Decision",
      bgColor: "#F9A825",
      authorizeAll: true,
      clearOnEdit: true,
    }),
    urgent: tag({ name: "Urgent", bgColor: "#6A1B9A", icon: "f06d", authorizeAll: true }),
  };
  // Not part of the result, so no later step can reach it through the catalog.
  tag({ name: "Ready To Ship", bgColor: "#B3E5FC", syncInjectOriginId: newId() });

  // The cast lets the loosely typed fields through, so the compiler does not check their shape: a
  // misspelled property below would go unnoticed.
  const attachmentType = (name: string, customFields: object[]) =>
    store.attachmentTypes.put({
      id: newId(),
      tenantId,
      name,
      isDefault: false,
      customFields: customFields as [],
    });
  attachmentType("Test Report", [
    { name: "laboratory", displayName: "Laboratory", type: "string", partnerAccessLevel: "readOnly" },
    { name: "validUntil", displayName: "Valid Until", type: "date" },
    {
      name: "result",
      displayName: "Result",
      type: "string",
      options: { pass: "Pass", fail: "Fail" },
      partnerAccessLevel: "readOnly",
    },
  ]);
  attachmentType("Certificate", [
    { name: "number", displayName: "Number", type: "string" },
    { name: "validUntil", displayName: "Valid Until", type: "date" },
  ]);
  attachmentType("Packing List", []);

  // What both groups have in common; their ids, names and creators are added one by one.
  const group = { tenantId, isManagedByAdmin: false, templateIds: [], userIds: [], userRoleIds: [] };
  const season = store.formGroups.put({
    ...group,
    formGroupId: newId(),
    name: "Winter Collection",
    description: "Everything about the coming winter",
    isPublic: true,
    createdByUserId: admin.userId,
  });
  store.formGroups.put({
    ...group,
    formGroupId: newId(),
    name: "To Follow Up",
    isPublic: false,
    createdByUserId: inspector.userId,
  });
  return { tags, season };
}

/**
 * Derived from the return value, so a tag added to the result is known to the other seeding steps
 * without a second declaration.
 */
export type Catalog = ReturnType<typeof seedCatalog>;
