import { Const } from "../../src/base/reference/Const.ts";
import type { SyncSetting, Template } from "../records/Template.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import { noRelation } from "../templates/relationOf.ts";
import { templateContent } from "../templates/templateContent.ts";
import type { Companies } from "./seedCompanies.ts";
import { seedInspectionViews } from "./seedDataViews.ts";
import type { Lists } from "./seedLists.ts";
import type { Roles } from "./seedRoles.ts";
import { finalInspection } from "./templates/finalInspection.ts";
import { finishTemplate } from "./templates/finishTemplate.ts";
import { supplierAudit } from "./templates/supplierAudit.ts";
import type { TemplateDraft } from "./templates/TemplateDraft.ts";

const child = { ...noRelation, action: Const.MERGE_ACTION_CREATE_AS_CHILD };

/** Factories get their documents, but start none of their own. */
const sharedWithFactories: SyncSetting[] = [
  { categories: ["factory"], shared: true, permissible: true, published: false, syncMatchKeys: ["supplier"] },
];

/** An inspection and an audit that show what a template can hold, and how documents of them belong together. */
export function seedTemplates(store: Store, { outfitter }: Companies, lists: Lists, roles: Roles) {
  const { tenantId } = outfitter;
  const auditId = newId();
  const inspectionId = newId();

  const save = (templateId: string, draft: TemplateDraft, settings: Partial<Template>): Template =>
    store.templates.put({
      ...templateContent({ ...finishTemplate(draft, listOf), published: true, hidden: false }),
      templateId,
      tenantId,
      lastChange: "2025-02-03T10:00:00.000Z",
      ...settings,
    });
  const listOf = (listId: string) => store.lists.get(listId) ?? store.dataViews.get(listId);

  const { audited, orders } = seedInspectionViews(store, tenantId, inspectionId, auditId);

  const audit = save(auditId, supplierAudit({ lists, roles }), {
    mergeTemplates: [
      {
        ...child,
        targetId: crypto.randomUUID(),
        templateId: inspectionId,
        name: "Inspect an Order of This Supplier",
        map: [{ sourceKey: "supplier", targetKey: "supplier" }],
      },
    ],
  });
  const inspection = save(
    inspectionId,
    finalInspection({
      lists,
      auditId,
      auditedSuppliersId: audited.dataViewId,
      inspectedOrdersId: orders.dataViewId,
    }),
    {
      syncSettings: sharedWithFactories,
      mergeTemplates: [
        {
          ...child,
          targetId: crypto.randomUUID(),
          templateId: inspectionId,
          name: "Re-Inspection",
          sourceRestrictions: 1,
          skipDefaultData: true,
          map: ["order", "supplier", "product", "country", "lot", "level", "limit"].map((key) => ({
            sourceKey: key,
            targetKey: key,
          })),
        },
      ],
    },
  );
  return { inspection, audit };
}

export type Templates = ReturnType<typeof seedTemplates>;
