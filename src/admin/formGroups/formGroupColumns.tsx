import type { ManageFormGroup } from "../../data/formGroups/ManageFormGroup";
import type { ColumnSettings } from "../../ui/grid/columns/ColumnSettings";
import { checkColumn } from "../../ui/grid/columns/kinds/checkColumn";
import { type IdsColumnSettings, idsColumn } from "../../ui/grid/columns/kinds/idsColumn";
import { rowNumberColumn } from "../../ui/grid/columns/kinds/rowNumberColumn";
import { textColumn } from "../../ui/grid/columns/kinds/textColumn";
import { deleteColumn, templatesColumn } from "../columns";
import { roleNames, userDescriptions } from "../names";

type Columns = ColumnSettings<ManageFormGroup>[];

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
      width: 90,
    }),
    ...(isAdminView ? adminColumns() : []),
    deleteColumn("Delete group", remove, (group) => !group.isValid || group.isManagedByAdmin),
  ];
}

function adminColumns(): Columns {
  return [
    sharedWithColumn({
      text: "Share with Roles",
      dataIndex: "userRoleIds",
      help: "Only the listed roles can set this Group.",
      names: roleNames,
      width: 150,
    }),
    sharedWithColumn({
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
      value: (group) => userDescriptions.nameOf(group.createdByUserId) ?? "",
    }),
  ];
}

function sharedWithColumn(settings: IdsColumnSettings<ManageFormGroup>) {
  return idsColumn<ManageFormGroup>({
    emptyCellText: "None",
    render: (ids, group, { column }) =>
      group.isPublic ? <i className="grid-blank">All</i> : column.textFor(ids, group),
    editor: {},
    ...settings,
  });
}

function drawName(name: string | undefined, { isManagedByAdmin }: ManageFormGroup) {
  if (!isManagedByAdmin) return name;
  return (
    <span>
      {name} <i>(managed by admin)</i>
    </span>
  );
}
