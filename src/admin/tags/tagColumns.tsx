/*
 * Describes how the fields of a tag are shown and edited in the administrators' grid. Columns for
 * dividers, templates, audience and sharing come from shared factories and get just their field
 * and wording here, while the plain rules share a local one. The grid's controller decides whether
 * an edit may begin, so these columns hold no such checks.
 */
import type { Tag } from "../../data/tags/Tag";
import { dividersColumn } from "../../data/tenants/dividers";
import { Glyph } from "../../ui/Glyph";
import type { ColumnSettings } from "../../ui/grid/columns/ColumnSettings";
import { actionColumn } from "../../ui/grid/columns/kinds/actionColumn";
import { checkColumn } from "../../ui/grid/columns/kinds/checkColumn";
import { colorColumn } from "../../ui/grid/columns/kinds/colorColumn";
import { rowNumberColumn } from "../../ui/grid/columns/kinds/rowNumberColumn";
import { textColumn } from "../../ui/grid/columns/kinds/textColumn";
import { storedIcon } from "../../ui/icons";
import { audienceColumn, sharingColumn, templatesColumn } from "../columns";
import { roleNames, userEmails } from "../names";

/**
 * Both audience columns get this test, since a list of roles or users has no meaning for a tag
 * that everybody may set. TagsController refuses to edit these two fields under the same
 * condition.
 */
const isForAll = (tag: Tag) => tag.authorizeAll;

/**
 * The caller passes in what opens the workflows, so the columns don't depend on a window or its
 * controller.
 */
export function tagColumns(showWorkflows: () => unknown): ColumnSettings<Tag>[] {
  return [
    rowNumberColumn(),
    textColumn({ text: "Tag Id", dataIndex: "tagId", width: 220, hidden: true, readOnly: true }),
    textColumn({
      text: "Name",
      dataIndex: "name",
      flex: 1,
      minWidth: 130,
      emptyCellText: "Enter Name...",
      editor: {},
    }),
    textColumn({
      text: "Icon",
      dataIndex: "icon",
      help: "Displays an icon instead of text.",
      width: 80,
      hidden: true,
      render: drawIcon,
      editor: {},
    }),
    textColumn({
      text: "Group",
      dataIndex: "group",
      help: "Only 1 item per group can be active (Radio Button).",
      width: 90,
      editor: {},
    }),
    colorColumn({
      text: "Color",
      dataIndex: "bgColor",
      width: 100,
      // A tag without a color reads "White" in its cell. That is display text, and the record
      // keeps its empty value.
      render: (color: string | undefined) => color || "White",
      // The cell previews the tag: with a bgColor of "navy" it turns navy, and its text takes the
      // tag's own color. Without a bgColor the grid's normal style stays.
      cellStyle: (_, { bgColor, color }) => (bgColor ? { backgroundColor: bgColor, color } : undefined),
      editor: {},
    }),
    ruleColumn("clearOnEdit", "Clear On\nEdit Doc.", "This tag will be removed after a document is edited."),
    ruleColumn(
      "clearOnSync",
      "Clear On\nSync Doc.",
      "This tag will be removed after a document is synced from another account.",
    ),
    ruleColumn("lockForm", "Lock\nDocument", "Documents will be locked for editing when this tag is set."),
    ruleColumn("authorizeAll", "Allow All\nUsers", "Any user can set this tag."),
    dividersColumn({ dataIndex: "divs", help: "Tag will be restricted to these dividers." }),
    templatesColumn({
      dataIndex: "templateIds",
      help: "Tag will apply to all or only selected templates.",
    }),
    audienceColumn(isForAll, {
      text: "Allowed Roles",
      dataIndex: "userRoleIds",
      help: "Only the listed roles can set this tag.",
      names: roleNames,
    }),
    audienceColumn(isForAll, {
      text: "Allowed Users",
      dataIndex: "authorizations",
      help: "Only the listed users can set this tag.",
      names: userEmails,
    }),
    sharingColumn({
      dataIndex: "syncInject",
      help: "Make tag available to partners when sharing templates. On documents that they have, they see every tag.",
    }),
    actionColumn([{ glyph: "gears", label: "Workflows", press: showWorkflows }], {
      text: "Workflows",
      width: 90,
      hidden: true,
    }),
  ];
}

/**
 * The rules are plain yes or no fields of one width. A line break in the text splits the heading,
 * which lets long names fit.
 */
function ruleColumn(dataIndex: ColumnSettings<Tag>["dataIndex"], text: string, help: string) {
  return checkColumn<Tag>({ dataIndex, text, help, width: 98 });
}

/**
 * A code that no icon is found for is shown as it was typed, so that a mistake stays visible and
 * can be corrected. A tag without a code leaves the cell empty.
 */
function drawIcon(code: string | undefined) {
  const icon = storedIcon(code);
  return icon ? <Glyph code={icon} /> : code;
}
