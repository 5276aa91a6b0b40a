/*
 * Sets up the grid model of the templates and its columns. The rows come from the Templates
 * collection, sorted by index and grouped by groupDefault. An edit passes through its column's
 * changes function, which is wrapped so that the template also becomes dirty; this brings up the
 * row's upload button. The action columns call the controller, either directly or through the
 * menus. One reaction lives on after the set-up, until the tab's signal ends it.
 */
import { reaction } from "mobx";
import { distinctName } from "../../data/templates/distinctName";
import type { Template } from "../../data/templates/Template";
import { Templates } from "../../data/templates/Templates";
import { dividerNames, dividersColumn } from "../../data/tenants/dividers";
import { GroupTitle, groupName, templateGroupHeader } from "../../forms/newDocuments/GroupTitle";
import { Glyph } from "../../ui/Glyph";
import type { ColumnSettings } from "../../ui/grid/columns/ColumnSettings";
import { actionColumn } from "../../ui/grid/columns/kinds/actionColumn";
import { listColumn } from "../../ui/grid/columns/kinds/listColumn";
import { textColumn } from "../../ui/grid/columns/kinds/textColumn";
import { GridModel } from "../../ui/grid/GridModel";
import { openMenu } from "../../ui/menus/openMenu";
import type { TemplatesController } from "./TemplatesController";
import { newDocumentMenu, templateMenu } from "./templateMenus";

export type BillingModule = { value: string; name: string };

export const BILLING_COLUMN = "billingModule";

/** The templates by group, in the order that the designers have given them. */
export function templatesGrid(tab: TemplatesController): GridModel<Template> {
  const grid = new GridModel<Template>({
    source: Templates,
    columns: [...editedColumns(tab).map(marksDirty), ...actionColumns(tab)],
    hideHeaders: true,
    trackOver: true,
    clicksToEdit: 2,
    dragsRows: true,
    takesRows: true,
    dragText: "Move to reorganize",
    emptyText: "No templates found.",
    groupHeader: templateGroupHeader,
  });
  grid.rows.sorters = [{ id: "index", value: ({ index }) => index }];
  grid.rows.grouping = {
    id: "group",
    value: ({ groupDefault }) => groupDefault,
    // String() lets a missing group be compared like the others, as text.
    compare: (a, b) => (a === b ? 0 : String(a).localeCompare(String(b))),
    startsClosed: true,
  };
  // The records are reduced to a boolean, so going from three dividers to two does nothing, while
  // going from one to none hides the column. The effect waits for the first change and doesn't run
  // at set-up. The signal stops it with the tab; without that, the collection would keep a closed
  // tab's grid alive.
  reaction(
    () => dividerNames.records.length === 0,
    (hidden) => grid.columns.find("divs")?.change({ hidden }),
    { signal: tab.ended },
  );
  return grid;
}

function editedColumns(tab: TemplatesController): ColumnSettings<Template>[] {
  return [
    textColumn({
      dataIndex: "name",
      flex: 1,
      minWidth: 120,
      // Takes the whole template instead of the cell's value, because the icon depends on
      // published as well.
      render: (_name, template) => nameOf(template),
      cellTip: () => "Double-click to rename",
      editor: {},
    }),
    listColumn({
      dataIndex: BILLING_COLUMN,
      width: 170,
      hidden: true,
      store: { records: tab.billingModules },
      valueField: "value",
      displayField: "name",
      render: (module?: string) => (module === "None" ? "" : module),
      emptyCellText: "Billing Module",
      editor: { editable: false },
    }),
    textColumn({
      dataIndex: "group",
      width: 170,
      leastWidth: 90,
      render: (group?: string) => group && <GroupTitle group={group} />,
      emptyCellText: "Group",
      cellTip: () => "Supports ordering and FontAwesome icons, e.g. 1|f275|Factories",
      editor: {},
      // Typed text is looked up among the other groups before it is stored. The wrapper below
      // keeps this function in place of its default and adds the dirty mark.
      changes: (name, template) => ({ group: groupNamed(name, template) }),
    }),
    dividersColumn({ dataIndex: "divs", width: 120 }),
  ];
}

/** A name that others' group is shown under means that group, with its number and icon. */
function groupNamed(name: unknown, template: Template): unknown {
  // The edited template is left out, or else its own old group would match: shortening
  // "1|f275|Factories" to "Factories" could then never drop the number and the icon.
  const others = Templates.records.filter((other) => other !== template && other.group);
  // If another template has "1|f275|Factories", typing "Factories" stores that full text. The
  // first match wins, and a name without a match is stored as typed.
  return others.find(({ group = "" }) => groupName(group) === name)?.group ?? name;
}

/** What is edited here has yet to be uploaded. */
function marksDirty(column: ColumnSettings<Template>): ColumnSettings<Template> {
  // A column without a changes function of its own writes the value under its dataIndex: "Audit"
  // typed as a name becomes { name: "Audit", dirty: true }.
  const { dataIndex = "", changes = (value) => ({ [dataIndex]: value }) } = column;
  // The mark is spread last, so a column's own changes can't override it.
  return { ...column, changes: (value, template) => ({ ...changes(value, template), dirty: true }) };
}

function nameOf(template: Template) {
  const { published } = template;
  return (
    <>
      {distinctName(template) || <i className="grid-blank">Enter Template Name...</i>}
      {!published && <Glyph code="eye-slash" className="not-published" data-tip="Hidden" />}
    </>
  );
}

function actionColumns(tab: TemplatesController): ColumnSettings<Template>[] {
  const upload = actionColumn<Template>(
    [
      {
        glyph: "cloud-arrow-up",
        label: "Upload",
        className: "upload",
        // Offered for a template with changes and for a phantom, even one that isn't dirty.
        isHidden: ({ dirty, phantom }) => !dirty && !phantom,
        press: (template) => void tab.upload(template),
      },
    ],
    { id: "upload", width: 50, leastWidth: 36 },
  );
  const menu = actionColumn<Template>(
    [{ glyph: "wrench", label: "Template menu", menu: (template) => templateMenu(tab, template) }],
    {
      id: "menu",
      width: 50,
      leastWidth: 36,
      cellClass: (_value, { lockedBy }) => (lockedBy ? "actions invalid-text" : "actions"),
    },
  );
  const startDocument = (template: Template, at: Element) => {
    const entries = newDocumentMenu(tab, template);
    // A single choice isn't worth a menu, so one entry or none starts the document at once.
    if (entries.length > 1) void openMenu({ entries, at, align: "tr-br?" });
    else tab.newDocument(template, template.defaultData[0]);
  };
  const plus = actionColumn<Template>(
    [
      {
        glyph: "plus",
        label: "New document",
        isHidden: ({ readOnly }) => readOnly,
        // The element is read while the event is being handled, since currentTarget is cleared
        // afterwards.
        press: (template, _cell, event) => startDocument(template, event.currentTarget),
      },
    ],
    { id: "new", width: 60, leastWidth: 36 },
  );
  return [upload, menu, plus];
}
