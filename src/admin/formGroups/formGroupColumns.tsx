/*
 * Describes the columns of the grid of groups, in the order in which they are listed. The plain
 * view gets names, templates and the public switch; the admin view adds whom a group is shared
 * with and who created it. The column for deleting comes last in both, and it hands the group to
 * the caller's `remove`.
 */
import type { ManageFormGroup } from "../../data/formGroups/ManageFormGroup";
import type { ColumnSettings } from "../../ui/grid/columns/ColumnSettings";
import { checkColumn } from "../../ui/grid/columns/kinds/checkColumn";
import { rowNumberColumn } from "../../ui/grid/columns/kinds/rowNumberColumn";
import { textColumn } from "../../ui/grid/columns/kinds/textColumn";
import { audienceColumn, deleteColumn, templatesColumn } from "../columns";
import { roleNames, userDescriptions } from "../names";

type Columns = ColumnSettings<ManageFormGroup>[];

/**
 * Groups that aren't valid, such as the blank row without a name, and those managed by an
 * administrator have no button for deleting.
 */
export function formGroupColumns(isAdminView: boolean, remove: (group: ManageFormGroup) => void): Columns {
  return [
    rowNumberColumn(),
    textColumn({
      text: "Group Name",
      dataIndex: "name",
      flex: 1,
      minWidth: 180,
      emptyCellText: "Input name",
      cellWrap: true,
      render: drawName,
      editor: { xtype: "textfield", selectOnFocus: true },
    }),
    textColumn({
      text: "Group Description",
      dataIndex: "description",
      flex: 1,
      minWidth: 180,
      emptyCellText: "Input description (optional)",
      editor: {},
    }),
    templatesColumn({
      dataIndex: "templateIds",
      help: "Make groups available for all or only selected templates.",
    }),
    checkColumn({
      text: "Public",
      dataIndex: "isPublic",
      help: "Make group available to all users.",
      width: 110,
    }),
    ...(isAdminView ? adminColumns() : []),
    deleteColumn("Delete group", remove, (group) => !group.isValid || group.isManagedByAdmin),
  ];
}

/**
 * While a group is public, both columns for sharing show "All", whatever ids it still holds.
 * Otherwise they show the names, or "None" for an empty list.
 */
function adminColumns(): Columns {
  const isForAll = (group: ManageFormGroup) => group.isPublic;
  return [
    audienceColumn(isForAll, {
      text: "Share with Roles",
      dataIndex: "userRoleIds",
      help: "Only the listed roles can set this Group.",
      names: roleNames,
      width: 150,
    }),
    audienceColumn(isForAll, {
      text: "Share with Users",
      dataIndex: "userIds",
      help: "Only the listed users can set this Group.",
      names: userDescriptions,
    }),
    textColumn({
      text: "Created By",
      id: "createdByUserId",
      width: 210,
      cellWrap: true,
      // Computed from the creator's id, with an empty text where no description is known for it.
      value: (group) => userDescriptions.nameOf(group.createdByUserId) ?? "",
    }),
  ];
}

/**
 * Marks a managed group beside its name, since its row refuses changes. Other names are returned
 * as they are, also when undefined.
 */
function drawName(name: string | undefined, { isManagedByAdmin }: ManageFormGroup) {
  if (!isManagedByAdmin) return name;
  return (
    <span>
      {name} <i>(managed by admin)</i>
    </span>
  );
}
