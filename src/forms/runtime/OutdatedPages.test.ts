import { expect, test } from "vitest";
import { moveRowNames } from "../../base/entries/rowNames";
import { Form } from "../../data/documents/Form";
import type { BaseField } from "../../ui/fields/BaseField";
import type { GridModel } from "../../ui/grid/GridModel";
import { BlockTable } from "../controls/measurements/BlockTable";
import type { FlexTable } from "../controls/tables/flex/FlexTable";
import { Table } from "../controls/tables/Table";
import { FormPages } from "./FormPages";
import type { OpenForm } from "./OpenForm";
import { openTestForm } from "./testing/openTestForm";

const qty = { xtype: "numberfield", key: "qty" };
const components = [
  { xtype: "datefield", key: "day" },
  { xtype: "dynamicpanel", key: "rooms", items: [{ xtype: "container", items: [qty] }] },
  { xtype: "table", key: "tbl", columns: [{ xtype: "numbercol", key: "qty", text: "Qty" }] },
  { xtype: "matrixtable", key: "matrix" },
  { xtype: "flextable", key: "flex" },
];
const data = {
  ...{ "rooms.0.qty": 1, "rooms.1.qty": 2, "tbl.0.qty": 1, "tbl.1.qty": 2, flex: '[["","Dry"],["Wool",""]]' },
  ...{ "matrix.0.label": "A", "matrix.0.items.0.name": "S.1", "matrix.0.items.0._": 1 },
  ...{ "matrix.1.label": "B", "matrix.1.items.0.name": "S.1", "matrix.1.items.0._": 2 },
};

/** What another tab does. */
function dropFirstRows(document: Form): void {
  const move = (row: number) => (row === 0 ? false : row - 1);
  for (const path of ["rooms.", "tbl.", "matrix."]) {
    document.keyOperation(path, move);
    document.changeRowNames((names) => moveRowNames(names, path, move, [2, 1]));
  }
}

function changeFlex(document: Form): void {
  document.setValue("flex", '[["","Dry"],["Silk",""],["Wool",""]]');
}

interface Expected {
  /** What the document holds in the end. */
  entered?: readonly [dataKey: string, value: unknown];
  refused?: object;
  lost?: readonly string[];
}

/** Begins to type into a field, or into the cell of a table. */
function type(form: OpenForm, dataKey: string, text: string): void {
  const [key, row, ...column] = dataKey.split(".");
  const table = form.fields.getField(key);
  if (table instanceof BlockTable) table.refresh();
  const grids = table instanceof Table ? [table.grid] : (table as BlockTable | FlexTable).surface?.grids;
  const grid = grids?.[0] as unknown as GridModel | undefined;
  grid?.editing.start(grid.rows.records[Number(row)], grid.columns.find(column.join("."))!);
  const field = grid?.editing.edit?.field ?? (form.fields.getField(dataKey) as BaseField);
  field.enter();
  field.enterText(text);
}

test.each<[string, string, (document: Form) => void, Expected]>([
  ["day", "31 Feb x", dropFirstRows, { refused: { day: "31 Feb x" } }],
  ["rooms.1.qty", "7", dropFirstRows, { entered: ["rooms.0.qty", 7] }],
  ["tbl.1.qty", "7", dropFirstRows, { entered: ["tbl.0.qty", 7] }],
  ["tbl.1.qty", "7x", dropFirstRows, { refused: { "tbl.0.qty": "7x" } }],
  ["matrix.1.items.{S.1}._", "7", dropFirstRows, { entered: ["matrix.0.items.0._", 7] }],
  ["matrix.0.items.{S.1}._", "7", dropFirstRows, { lost: ["7"] }],
  ["flex.1.c-0", "7", dropFirstRows, { entered: ["flex", '[["","Dry"],["Wool","7"]]'] }],
  ["flex.1.c-0", "7", changeFlex, { lost: ["7"] }],
])(
  "what is typed into %s (%s) while another tab changes the document goes where its row is now, or nowhere",
  (dataKey, text, change, { entered, refused = {}, lost = [] }) => {
    const { controller, document, template, form } = openTestForm(components, { data });
    type(form, dataKey, text);
    const [shown, other] = [0, 1].map(() => new Form(structuredClone(document.toStored())));
    change(other);
    document.load(structuredClone(other.toStored()), { whole: true });

    const outdated = controller.outdate(shown);
    form.takeTyped();
    expect([outdated?.handOn(), controller.beforeExit()]).toEqual([lost, false]);
    expect(document.data).toEqual(other.data);

    void controller.setup("enabled", document, template);
    const next = controller.current!;
    new FormPages(next, template.pages);
    next.start();
    for (const table of next.componentsOf(BlockTable)) table.refresh();
    next.flush();
    const values = new Map(other.data.map(({ k, v }) => [k, v]));
    if (entered) values.set(...entered);
    expect(new Map(document.data.map(({ k, v }) => [k, v]))).toEqual(values);
    expect(document.refusedTexts).toEqual(refused);
  },
);
