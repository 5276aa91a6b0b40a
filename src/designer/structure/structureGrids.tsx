/*
 * Builds the two grid models of the page editor, both with rows of FormEditorNode, so that a
 * toolbox row can be dropped onto the page tree. The toolbox fills a source of its own from the
 * catalog and allows no selection; the page grid works on the tree and the selection that its
 * caller passes in and keeps using. Flags have no cell editor: their columns only draw the state,
 * and the controller that owns the grid turns them over on a click or a space.
 */
import { TreeCollection } from "../../base/records/TreeCollection";
import { regex } from "../../base/text/strings";
import { CheckMark } from "../../ui/CheckMark";
import { isMobile } from "../../ui/fields/device";
import { Glyph } from "../../ui/Glyph";
import type { ColumnSettings } from "../../ui/grid/columns/ColumnSettings";
import { GridModel } from "../../ui/grid/GridModel";
import { RowSelection } from "../../ui/grid/selection/RowSelection";
import { toolboxGroups } from "../catalog/toolbox";
import { type DataFlag, FormEditorNode, type NodeData, newNodeData } from "../page/FormEditorNode";
import type { PageTree } from "../page/PageTree";
import { isFlaggable } from "./dataFlags";

/** A page has many rows: a mouse gets smaller ones than in other lists. */
const looks = { rowHeight: isMobile ? undefined : 28, trackOver: true, dragsRows: true };

/** The types of components, by group, to be dragged onto a page. */
export function toolboxGrid(): GridModel<FormEditorNode> {
  const source = new TreeCollection(FormEditorNode);
  // A box shows an opener only for what it starts with.
  const rowOf = (data: NodeData): NodeData => ({ ...data, leaf: true, items: data.items.map(rowOf) });
  // A group becomes a row with a label but no xtype, and its types become the rows below it. The
  // missing xtype is what tells groups from components when a row is dragged or Enter is pressed.
  source.loadData(
    Object.entries(toolboxGroups).map(([label, xtypes]) => ({
      label,
      expanded: true,
      items: xtypes.map(newNodeData).map(rowOf),
    })),
  );
  const grid = new GridModel<FormEditorNode>({
    ...looks,
    source,
    selection: new RowSelection({ mode: "none" }),
    rowClass: ({ type }) => (type ? "toolbox-type" : "toolbox-group"),
    columns: [
      {
        text: "Toolbox",
        help: "Drag components from left to right.",
        // Rows without a text of their own, such as groups, show their label.
        value: ({ text, label }) => text || label,
        tree: true,
        flex: 1,
        sortable: false,
        resizable: false,
      },
    ],
  });
  // A drag that includes a group row is refused as a whole.
  grid.events.on("beforedrag", ({ records }) => records.every((row) => row.get("xtype")));
  return grid;
}

/** The components of a page. All columns but the first are hidden until they are asked for. */
export function pageGrid(
  source: PageTree,
  selection: RowSelection<FormEditorNode>,
): GridModel<FormEditorNode> {
  // Spread into the columns for name, label and key, which therefore start hidden; the page's
  // controller shows them through column.change.
  const data = { hidden: true, sortable: false };
  return new GridModel<FormEditorNode>({
    ...looks,
    source,
    selection,
    takesRows: true,
    // Leaves take no rows; a drop beside them goes to their parent.
    holdsRows: ({ leaf }) => !leaf,
    treeLines: true,
    columns: [
      {
        id: "text",
        text: "Component",
        help: "The component tree of this page.",
        value: ({ text }) => text,
        // The caption is only drawn, in a paler style class, while value remains the bare text.
        // The tip repeats the caption for rows where it is cut off.
        render: (_, node) => (
          <>
            {node.text} <span className="grid-blank">{captionOf(node)}</span>
          </>
        ),
        cellTip: (_, node) => captionOf(node),
        tree: true,
        flex: 3,
        minWidth: 150,
        sortable: false,
      },
      {
        ...data,
        dataIndex: "keyName",
        text: "Name",
        help: "Descriptive data name for formulas, styles and exports.",
        // Three cases: the name if there is one, a key sign for a component that has a key but no
        // name yet, and nothing for a component without a key.
        render: (_, { keyName, hasKey }) => keyName || (hasKey && <Glyph code="key" className="nameless" />),
        editor: {
          xtype: "textfield",
          ariaLabel: "Name",
          regex: /^[A-Za-z]\w*$/,
          regexText: "A letter first, then letters, digits or underscores.",
        },
        flex: 2,
        minWidth: 100,
      },
      {
        ...data,
        dataIndex: "label",
        text: "Label",
        help: "Descriptive label for end users.",
        editor: { xtype: "textfield", ariaLabel: "Label" },
        flex: 2,
        minWidth: 100,
      },
      flagColumn(
        "indexed",
        86,
        "Indexed",
        "Makes the field searchable.\nCheck all fields that shall be searchable in the portal and used for filters.",
      ),
      flagColumn(
        "isProtectedData",
        98,
        "Protected",
        "Marks the field as protected data.\nUse for fields that contain personal or other sensitive data and need to be masked in the future.",
      ),
      flagColumn("export", 78, "Export", "Included in the default Excel export."),
      {
        ...data,
        dataIndex: "ownKey",
        text: "Key",
        help: "WARNING: Database Id. Only use for replacing fields.",
        editor: {
          xtype: "textfield",
          ariaLabel: "Key",
          allowBlank: false,
          regex: regex.singleKey,
          regexText: "A letter first, then letters, digits or hyphens.",
        },
        // The column is narrow and can't be resized, so the tip is where a long key can be read in
        // full.
        cellTip: (_, { ownKey }) => ownKey,
        width: 61,
        resizable: false,
      },
    ],
  });
}

/**
 * The three flag columns differ in field, width and texts only. The field name serves as column
 * id, too, which is how a click or a space is matched to its flag.
 */
function flagColumn(
  flag: DataFlag,
  width: number,
  text: string,
  help: string,
): ColumnSettings<FormEditorNode> {
  return {
    dataIndex: flag,
    text,
    help,
    width,
    // A flag that is set is drawn even where it could not be set now, so that it can be seen and
    // cleared: toggleFlag wants false for such a node, finds true and turns it over. A node that
    // is neither flagged nor flaggable has an empty cell.
    render: (_, node) => (node[flag] || isFlaggable(node)) && <CheckMark checked={node[flag]} label={text} />,
    cellClass: () => "data-flag",
    align: "center",
    hidden: true,
    sortable: false,
    resizable: false,
  };
}

/**
 * The first of the four that has a value wins: a boxLabel "Agree" and a title "Terms" give
 * "Agree". Undefined means that no caption is drawn.
 */
function captionOf({ configs }: FormEditorNode): string | undefined {
  const caption = configs.fieldLabel || configs.boxLabel || configs.text || configs.title;
  return caption ? String(caption) : undefined;
}
