/*
 * Defines the columns of the access grid: which report a row is about, what it allows and for
 * whom. Report names come from the `resources` passed in, those of roles and users from shared
 * name stores. Ids that can't be resolved are treated in two ways: a missing report is shown as
 * such and fails validation, while unknown roles and users are left out of the text.
 */
import type { Collection } from "../../base/records/Collection";
import type { AccessModel } from "../../data/reports/AccessModel";
import type { ResourceDetail } from "../../data/reports/ResourceDetail";
import { dividersColumn } from "../../data/tenants/dividers";
import type { ColumnSettings } from "../../ui/grid/columns/ColumnSettings";
import { checkColumn } from "../../ui/grid/columns/kinds/checkColumn";
import { idsColumn } from "../../ui/grid/columns/kinds/idsColumn";
import { listColumn } from "../../ui/grid/columns/kinds/listColumn";
import { rowNumberColumn } from "../../ui/grid/columns/kinds/rowNumberColumn";
import type { Names } from "../../ui/grid/columns/Names";
import { audienceColumn } from "../columns";
import { roleNames, userDescriptions } from "../names";

export const MISSING = "(resource missing)";

export function accessColumns(resources: Collection<ResourceDetail>): ColumnSettings<AccessModel>[] {
  return [
    rowNumberColumn(),
    listColumn({
      text: "Resource Name",
      dataIndex: "resourceId",
      flex: 1,
      minWidth: 180,
      store: resources,
      displayField: "name",
      valueField: "resourceId",
      // A resource whose name is empty gets the note as well.
      render: (id: string | undefined) => resources.find(id)?.name || <i className="grid-blank">{MISSING}</i>,
      validate: (id: string | undefined) => (resources.find(id) ? undefined : "Not in the list"),
      editor: {},
    }),
    checkColumn({ text: "Allow Edit", dataIndex: "canEdit", width: 98 }),
    checkColumn({ text: "Allow All\nUsers", dataIndex: "authorizeAll", width: 98 }),
    dividersColumn({ dataIndex: "divs", hidden: false }),
    idsColumn({ text: "Allowed Roles", dataIndex: "userRoleIds", flex: 1, ...knownOf(roleNames) }),
    audienceColumn((access) => access.authorizeAll, {
      text: "Allowed Users",
      dataIndex: "userIds",
      flex: 2,
      ...knownOf(userDescriptions),
      emptyCellText: undefined,
    }),
  ];
}

/** Ids that stand for nobody any more stay in the row, unseen. */
function knownOf(names: Names) {
  // With ids r0 and r1, of which only r1 has a name, "Lab", the text is "Lab". A missing value
  // counts as an empty list.
  const toText = (ids: string[] = []) => names.namesOf(ids.filter((id) => names.nameOf(id))).join(", ");
  return { names, toText, minWidth: 180, editor: {} };
}
