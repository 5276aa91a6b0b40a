import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import type { Templates } from "./seedTemplates.ts";
import type { Users } from "./seedUsers.ts";

/** A group that its users can't change, and what the analyst wants to be told about. */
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
  store.watchlistRules.put({
    watchlistRuleId: newId(),
    tenantId,
    userId: analyst.userId,
    templateId: inspection.templateId,
    restrictor: { segments: [{ data: [{ k: "lot", symbol: ">", v: 5000 }] }], isValid: true },
  });
}
