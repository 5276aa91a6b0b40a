/*
 * Stores sample reports together with the records that say who may open them. For each report the
 * content goes to the file store first, because the report record needs the id of that content.
 * The access rows then point to the report through a shared id.
 */
import type { FileStore } from "../http/openFileStore.ts";
import type { ReportAccess } from "../records/Report.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import type { Roles } from "./seedRoles.ts";
import type { Users } from "./seedUsers.ts";

/** One report for everybody to read, and one that the managers read and the head of quality edits. */
export async function seedReports(
  store: Store,
  files: FileStore,
  { admin }: Users,
  roles: Roles,
): Promise<void> {
  const { tenantId } = admin;
  await add("Document Overview", { authorizeAll: true });
  await add(
    "Quality Review",
    { userRoleIds: [roles.manager.roleId] },
    { userIds: [admin.userId], canEdit: true },
  );

  // Each further argument becomes an access record of its own. "Quality Review" therefore gets
  // two: one for the manager role without editing, and one for the admin with it.
  async function add(name: string, ...rows: Partial<ReportAccess>[]): Promise<void> {
    const content = await files.add(Buffer.from(`${name}, a sample\n`), "application/octet-stream", admin);
    // One id serves as the report's fileId and as the resourceId of its access rows. The stored
    // bytes have a separate id, kept in contentId.
    const resourceId = newId();
    store.reports.put({ fileId: resourceId, fileName: `${name}.pbix`, contentId: content.fileId, tenantId });
    // Every row starts out granting nothing, and what the caller passes is spread over it. A right
    // that a row doesn't mention stays denied.
    const nobody = { authorizeAll: false, canEdit: false, userIds: [], userRoleIds: [], divs: [] };
    for (const row of rows)
      store.reportAccess.put({ embeddedBiAccessId: newId(), tenantId, resourceId, ...nobody, ...row });
  }
}
