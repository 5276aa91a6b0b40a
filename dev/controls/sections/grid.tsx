/*
 * Shows grids in six examples, from a long list of documents to a tree. Plain functions build the
 * models, and small components call them once and keep the result in state, so a model outlives
 * new drawings of its section. One example draws two models that share their rows and are joined
 * by a surface. The pager is the exception: it is made and loaded when the module is imported, and
 * its pages are separate from the rows of the grid above it.
 */
import { useState } from "react";
import { Entity, type FieldName } from "../../../src/base/records/Entity";
import { text } from "../../../src/base/records/fields";
import { record } from "../../../src/base/records/record";
import { TreeCollection } from "../../../src/base/records/TreeCollection";
import { actionColumn } from "../../../src/ui/grid/columns/kinds/actionColumn";
import { checkColumn } from "../../../src/ui/grid/columns/kinds/checkColumn";
import { colorColumn } from "../../../src/ui/grid/columns/kinds/colorColumn";
import { dateColumn } from "../../../src/ui/grid/columns/kinds/dateColumn";
import { expanderColumn } from "../../../src/ui/grid/columns/kinds/expanderColumn";
import { listColumn } from "../../../src/ui/grid/columns/kinds/listColumn";
import { numberColumn } from "../../../src/ui/grid/columns/kinds/numberColumn";
import { rowNumberColumn } from "../../../src/ui/grid/columns/kinds/rowNumberColumn";
import { textColumn } from "../../../src/ui/grid/columns/kinds/textColumn";
import { tickColumn } from "../../../src/ui/grid/columns/kinds/tickColumn";
import { GridModel } from "../../../src/ui/grid/GridModel";
import { GridSurface } from "../../../src/ui/grid/GridSurface";
import { Paging } from "../../../src/ui/grid/paging/Paging";
import { PagingBar } from "../../../src/ui/grid/paging/PagingBar";
import { CellSelection } from "../../../src/ui/grid/selection/CellSelection";
import { RowSelection } from "../../../src/ui/grid/selection/RowSelection";
import { Grid } from "../../../src/ui/grid/view/Grid";
import { UI } from "../../../src/ui/UI";
import { Example } from "../Example";
import { type Report, reports, statuses } from "../grid/reports";

/**
 * The selection is made before the model because two places need the same object: the model itself
 * and the tick column. With a second instance, the ticks would show another selection than the one
 * the grid works with.
 */
function documentGrid(): GridModel<Report> {
  const selection = new RowSelection<Report>({ mode: "multi", checkOnly: true });
  return new GridModel<Report>({
    source: reports(10_000),
    selection,
    trackOver: true,
    columns: [
      tickColumn(selection),
      textColumn({ dataIndex: "title", text: "Title", flex: 2, minWidth: 140, hideable: true }),
      textColumn({
        dataIndex: "template",
        text: "Template",
        flex: 2,
        minWidth: 130,
        hideable: true,
        groupable: true,
      }),
      textColumn({
        dataIndex: "owner",
        text: "Owner",
        flex: 1,
        minWidth: 120,
        hideable: true,
        filter: "list",
      }),
      dateColumn({ dataIndex: "created", text: "Created", width: 110, hideable: true }),
      numberColumn({ dataIndex: "pieces", text: "Pieces", width: 90, hideable: true }),
      actionColumn<Report>([
        {
          glyph: "pencil",
          label: "Edit",
          // The handlers get the record of the row, so the message names the document whose button
          // was pressed.
          press: ({ title }) => UI.ghostMsg(title),
          // Decided row by row: an approved report has its Edit button disabled, while the More
          // button beside it has no such condition.
          isDisabled: (one) => one.isApproved,
        },
        {
          glyph: "ellipsis-vertical",
          label: "More",
          // The menu is a function of the record, so its heading can be the title of that row.
          menu: ({ title }) => [{ title }, { text: "Share" }, { text: "Delete" }],
        },
      ]),
    ],
  });
}

/**
 * Puts the editable kinds of column side by side, with cells instead of rows as the unit of
 * selection. Pieces and Defects stand under the common header "Result" because their columns are
 * nested in a column without a dataIndex. Their summaries differ: 2, 3 and 4 give 9 as a sum under
 * Pieces, but an average of 3, written 3.00 by its format, under Defects.
 */
function tableGrid(): GridModel<Report> {
  return new GridModel<Report>({
    source: reports(12),
    selection: new CellSelection<Report>({ columnSelect: true, rowSelect: true, extensible: true }),
    hasClipboard: true,
    columnLines: true,
    fullHeight: true,
    markDirty: true,
    columns: [
      rowNumberColumn(),
      textColumn({ dataIndex: "title", text: "Measuring point", width: 150, editor: {} }),
      {
        text: "Result",
        columns: [
          numberColumn({ dataIndex: "pieces", text: "Pieces", width: 90, summaryType: "sum", editor: {} }),
          numberColumn({
            dataIndex: "defects",
            text: "Defects",
            width: 90,
            summaryType: "average",
            format: "0.00",
            editor: {},
          }),
        ],
      },
      listColumn({ dataIndex: "status", text: "Status", width: 110, items: statuses, editor: {} }),
      dateColumn({ dataIndex: "created", text: "Date", width: 120, editor: {} }),
      checkColumn({ dataIndex: "isApproved", text: "OK" }),
      colorColumn({ dataIndex: "color", text: "Colour", width: 110 }),
      textColumn({
        dataIndex: "remarks",
        text: "Remarks",
        flex: 1,
        minWidth: 200,
        cellWrap: true,
        emptyCellText: "None",
        editor: {},
      }),
    ],
  });
}

/**
 * Grouping is applied to the finished model, as groupBy takes a column object and the model's own
 * columns are where that is found.
 */
function groupedGrid(): GridModel<Report> {
  const grid = new GridModel<Report>({
    source: reports(40),
    columns: [
      textColumn({ dataIndex: "title", text: "Title", flex: 1, minWidth: 120 }),
      textColumn({ dataIndex: "template", text: "Template", flex: 1, minWidth: 120 }),
      numberColumn({ dataIndex: "pieces", text: "Pieces", width: 100, summaryType: "sum" }),
    ],
  });
  // The lookup uses the dataIndex of the second column, so renaming that dataIndex means changing
  // this line too. With summaries on, the sum set for Pieces has groups to be shown for.
  grid.groupBy(grid.columns.find("template"), { summaries: true });
  return grid;
}

/**
 * The type of the tree's rows. Name and kind start as empty strings when a row is loaded without
 * them.
 */
class Part extends record({ id: text(), name: text(""), kind: text("") }) {}

function treeGrid(): GridModel<Part> {
  const source = new TreeCollection(Part);
  // The name doubles as the id, so leaves need names that differ throughout the tree: a second
  // "Remarks" would share its id with the first.
  const leaf = (name: string, kind: string) => ({ id: name, name, kind, leaf: true });
  // Children are nested in the data of their parent. "Page 1" and "Goods" ask to be expanded;
  // "Page 2" doesn't, so the example has both states.
  source.loadData([
    {
      id: "page",
      name: "Page 1",
      kind: "Page",
      expanded: true,
      children: [
        leaf("Title", "Text"),
        {
          id: "box",
          name: "Goods",
          kind: "Box",
          expanded: true,
          children: [leaf("Pieces", "Number"), leaf("Photo", "Photos")],
        },
        leaf("Signature", "Drawing"),
      ],
    },
    { id: "page2", name: "Page 2", kind: "Page", children: [leaf("Remarks", "Text")] },
  ]);
  return new GridModel<Part>({
    source,
    trackOver: true,
    treeLines: true,
    columns: [
      textColumn({ dataIndex: "name", text: "Component", tree: true, flex: 1 }),
      textColumn({ dataIndex: "kind", text: "Kind", width: 120 }),
    ],
  });
}

/**
 * Takes the function that builds a model, not the model itself, and is generic so that reports and
 * tree parts can both be drawn.
 */
function Shown<R extends Entity>({ make, label }: { make: () => GridModel<R>; label: string }) {
  // React calls make for the first drawing and then returns the same model. Writing make() here
  // would build all 10,000 rows anew at each drawing, only to throw them away.
  const [grid] = useState(make);
  return <Grid grid={grid} label={label} />;
}

/** Two grids on the same rows, as wide tables in forms are laid out. */
function bands(): GridModel<Report>[] {
  // Both grids begin with the same title column, so a row can be recognised in either. The names
  // given then follow as equally wide columns with the field name as header.
  const columns = (...names: FieldName<Report>[]) => [
    textColumn<Report>({ dataIndex: "title", text: "Point", width: 150, editor: {} }),
    ...names.map((name) =>
      textColumn<Report>({ dataIndex: name, text: name, flex: 1, minWidth: 90, editor: {} }),
    ),
  ];
  const looks = { fullHeight: true, columnLines: true, hasClipboard: true };
  // A function, because each grid needs a selection object of its own; the looks above are plain
  // values and can be shared.
  const selection = () => new CellSelection<Report>({ columnSelect: true });
  const first = new GridModel<Report>({
    ...looks,
    source: reports(5),
    selection: selection(),
    columns: columns("template", "owner", "status"),
  });
  // Takes the rows of the first grid instead of a source, so the two show the same records. This
  // is why first has to be built before second.
  const second = new GridModel<Report>({
    ...looks,
    rows: first.rows,
    selection: selection(),
    columns: columns("pieces", "defects", "remarks"),
  });
  // The surface joins the grids in the order of the list, which is also the order in which they
  // are drawn.
  new GridSurface<Report>().set([first, second]);
  return [first, second];
}

/**
 * Keeps both models in one state, since they only work as a pair. The key comes from the second
 * column shown, the first one in which the grids differ: template in one, pieces in the other.
 */
function Bands() {
  const [grids] = useState(bands);
  return (
    <div style={{ display: "grid", gap: 8, width: "100%" }}>
      {grids.map((grid, index) => (
        <Grid key={grid.columns.shown[1].id} grid={grid} label={`Part ${index + 1}`} />
      ))}
    </div>
  );
}

/**
 * Rows can both leave and enter this grid, which takes two settings: dragsRows and takesRows. The
 * bodies start closed, and the expander column gives the user a way to open them.
 */
function orderedGrid(): GridModel<Report> {
  return new GridModel<Report>({
    source: reports(8),
    selection: new RowSelection<Report>({ mode: "multi" }),
    dragsRows: true,
    takesRows: true,
    movableColumns: true,
    trackOver: true,
    hasClosedBodies: true,
    // An empty remark counts as missing too, so a row without one reads "name: no remarks" instead
    // of ending at the colon.
    rowBody: ({ remarks, owner }) => `${owner}: ${remarks || "no remarks"}`,
    columns: [
      expanderColumn(),
      textColumn({ dataIndex: "title", text: "Title", flex: 1 }),
      textColumn({ dataIndex: "template", text: "Template", flex: 1 }),
      textColumn({ dataIndex: "status", text: "Status", width: 100 }),
    ],
  });
}

/**
 * Stands in for a server with 57 records. The loader is asynchronous as a real request would be,
 * and its records are blank, as no grid draws them.
 */
const paging = new Paging(async (page, pageSize) => {
  // Pages count from 1, and the last one is shorter. With 25 to a page, page 1 gives min(25, 57) =
  // 25 and page 3 gives min(25, 57 - 50) = 7.
  const count = Math.min(pageSize, 57 - (page - 1) * pageSize);
  return { records: Array.from({ length: count }, () => new Entity()), count, total: 57 };
});
// Loads at import, so the bar doesn't depend on a component to ask for the first page.
paging.load();

const Draw = () => (
  <>
    <Example title="10,000 documents: ticked, sorted, filtered, grouped" height={380}>
      <Shown make={documentGrid} label="Documents" />
    </Example>
    <Example title="A table as in forms: every kind of column, cells selected and copied, as high as its rows">
      <Shown make={tableGrid} label="Measurements" />
    </Example>
    <Example title="Two grids on the same rows act as one">
      <Bands />
    </Example>
    <Example title="Rows and columns to drag, rows to open, pages" height={300}>
      <div style={{ display: "flex", flexDirection: "column", width: "100%" }}>
        <div style={{ flex: 1, minHeight: 0 }}>
          <Shown make={orderedGrid} label="Order" />
        </div>
        <PagingBar paging={paging}>2 rows selected</PagingBar>
      </div>
    </Example>
    <Example title="Groups with summaries" height={320}>
      <Shown make={groupedGrid} label="Groups" />
    </Example>
    <Example title="A tree" height={260}>
      <Shown make={treeGrid} label="Template" />
    </Example>
  </>
);

export default { title: "Grid", order: 5, Draw };
