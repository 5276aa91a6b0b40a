/*
 * Stores example workflows, each of which joins a trigger with one action. Those for new
 * inspections hang on the template, and the one for rejected documents hangs on a tag. The
 * template, the roles and the tags must be stored before, as their ids are copied in.
 */
import type { Template } from "../records/Template.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import type { Catalog } from "./seedCatalog.ts";
import type { Roles } from "./seedRoles.ts";

/** What is to happen to inspections, and to what is rejected. */
export function seedWorkflows(
  store: Store,
  { tenantId, templateId }: Template,
  roles: Roles,
  { tags }: Catalog,
): void {
  // These two objects hold the target and the trigger, so an entry below adds just its kind and
  // what that needs.
  const ofInspections = { tenantId, targetType: "template", targetId: templateId, triggers: ["create"] };
  const ofRejected = { tenantId, targetType: "tag", targetId: tags.rejected.tagId, triggers: ["tag"] };
  const workflows = [
    {
      ...ofInspections,
      kind: "notification",
      userRoleIds: [roles.manager.roleId],
      message: "{user} has sent {title}.",
    },
    { ...ofInspections, kind: "tag", tagIds: [tags.review.tagId] },
    {
      ...ofRejected,
      kind: "email",
      recipients: ["owner"],
      subject: "{title} was rejected",
      message: "See {link}",
    },
  ];
  // The placeholders in braces, such as {title}, are stored as they stand.
  for (const workflow of workflows) store.workflows.put({ taskId: newId(), ...workflow });
}
