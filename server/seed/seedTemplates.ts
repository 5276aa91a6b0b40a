/*
 * Stores the inspection and the audit template, which refer to each other, and the data views that
 * the inspection draws on. Both ids are therefore made up front, then the views are stored, and
 * the templates come last. The lists and roles that the drafts use have to exist before. The
 * returned templates are what documents, tasks, workflows and other settings are attached to.
 */
import { Const } from "../../src/base/reference/Const.ts";
import type { SyncSetting } from "../records/Template.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import type { Companies } from "./seedCompanies.ts";
import { seedInspectionViews } from "./seedDataViews.ts";
import type { Lists } from "./seedLists.ts";
import type { Roles } from "./seedRoles.ts";
import { relationTo, sameKeys, storeTemplate } from "./storeTemplate.ts";
import { finalInspection } from "./templates/finalInspection.ts";
import { supplierAudit } from "./templates/supplierAudit.ts";

const AS_CHILD = Const.MERGE_ACTION_CREATE_AS_CHILD;

/** Factories get their documents, but start none of their own. */
const sharedWithFactories: SyncSetting[] = [
  { categories: ["factory"], shared: true, permissible: true, published: false, syncMatchKeys: ["supplier"] },
];

/** An inspection and an audit that show what a template can hold, and how documents of them belong together. */
export function seedTemplates(store: Store, { outfitter }: Companies, lists: Lists, roles: Roles) {
  const { tenantId } = outfitter;
  // Made here and not left to storeTemplate, because the audit's relation names the inspection
  // before that is stored, and the inspection's draft needs the audit's id.
  const auditId = newId();
  const inspectionId = newId();

  // Runs before the drafts because the inspection needs the ids of both views.
  const { audited, orders } = seedInspectionViews(store, tenantId, inspectionId, auditId);

  // The templateId among the settings replaces the one that storeTemplate would make. Without it
  // the stored template would not match the id used in the views and in the other template.
  const audit = storeTemplate(store, tenantId, supplierAudit({ lists, roles }), {
    templateId: auditId,
    mergeTemplates: [
      relationTo(inspectionId, "Inspect an Order of This Supplier", AS_CHILD, { map: sameKeys("supplier") }),
    ],
  });
  const inspectionDraft = finalInspection({
    lists,
    auditId,
    auditedSuppliersId: audited.dataViewId,
    inspectedOrdersId: orders.dataViewId,
  });
  // This relation points back to its own template, so that an inspection can follow from an
  // inspection. The listed keys are each mapped to the same key of the new document.
  const inspection = storeTemplate(store, tenantId, inspectionDraft, {
    templateId: inspectionId,
    syncSettings: sharedWithFactories,
    mergeTemplates: [
      relationTo(inspectionId, "Re-Inspection", AS_CHILD, {
        targetRestrictions: 1,
        skipDefaultData: true,
        map: sameKeys("order", "supplier", "product", "country", "lot", "level", "limit"),
      }),
    ],
  });
  return { inspection, audit };
}

export type Templates = ReturnType<typeof seedTemplates>;
