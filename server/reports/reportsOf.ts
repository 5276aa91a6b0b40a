/*
 * Finds the reports of a caller's tenant and what the caller may do with one. Access rows give the
 * rights, once grants has matched them to the caller. Managers can view without any.
 */
import type { Report, ReportAccess } from "../records/Report.ts";
import type { Caller } from "../session/Caller.ts";
import type { Store } from "../store/openStore.ts";
import { reaches } from "../templates/dividers.ts";

export const REPORT_MANAGER = "InsightsAdmin";

export function reportsOf(store: Store, { tenantId }: Caller): Report[] {
  return store.reports.where((report) => report.tenantId === tenantId);
}

export function nameOf({ fileName }: Report): string {
  return fileName.replace(/\.pbix$/, "");
}

/** Those who manage reports may open all of them; editing always takes a row that allows it. */
export function rightsTo(store: Store, caller: Caller, { fileId, tenantId }: Report) {
  const rows = store.reportAccess.where(
    (row) => row.tenantId === tenantId && row.resourceId === fileId && grants(store, caller, row),
  );
  // The rows add up, so one that allows editing is enough. A manager without rows gets canView
  // true and canEdit false.
  return { canView: rows.length > 0 || caller.has(REPORT_MANAGER), canEdit: rows.some((row) => row.canEdit) };
}

function grants(store: Store, caller: Caller, row: ReportAccess): boolean {
  const { authorizeAll, userIds, userRoleIds } = row;
  const { user } = caller;
  // Dividers narrow even a row for everybody, so they come first.
  if (!reaches(store, caller, row)) return false;
  return (
    authorizeAll || userIds.includes(user.userId) || userRoleIds.some((id) => user.userRoleIds.includes(id))
  );
}
