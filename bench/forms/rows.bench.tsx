/*
 * Measures a form whose rows each multiply two numbers and whose total adds up the products, with
 * the rows once in a repeated panel and once in a table. Each measurement runs with 500, 1000 and
 * 2000 rows, which shows how the cost grows with their number. The forms opened at the start stay
 * open and are shared by the later measurements, so a change made in one is still there in the
 * next.
 */
import { test } from "vitest";
import type { DynamicPanel } from "../../src/forms/controls/rows/DynamicPanel";
import { Table } from "../../src/forms/controls/tables/Table";
import type { BaseField } from "../../src/ui/fields/BaseField";
import { compare } from "../compare";
import { makeTemplate, openForm } from "./openForm";

const columns = [
  { xtype: "numberfield", key: "qty" },
  { xtype: "numberfield", key: "price" },
  { xtype: "numberfield", key: "sum", readOnly: true },
];
const panel = {
  xtype: "dynamicpanel",
  key: "rows",
  items: [{ xtype: "container", itemId: "_row", items: columns }],
};
/**
 * The same keys as in the panel, and the sum stays read-only: just the xtype is replaced.
 */
const cells = columns.map((column) => ({ ...column, xtype: "numbercol" }));
const table = { xtype: "table", key: "rows", columns: cells };
const calculations = [
  { formula: "{rows.qty} * {rows.price}", display: "{rows.sum}" },
  { formula: "sum({rows.sum})", display: "{total}" },
];

test.each([
  ["a repeated panel", panel],
  ["a table", table],
])("%s with a formula in each row and a total over them", async (name, rows) => {
  const template = makeTemplate([[rows, { xtype: "numberfield", key: "total", allowBlank: false }]], {
    calculations,
  });
  const forms = [500, 1000, 2000].map((count) => ({ count, form: openForm(template, dataOf(count)) }));
  for (const { form } of forms) form.form.deferredRows.finish(); // as it is a moment after opening
  const works = (work: (form: ReturnType<typeof openForm>) => unknown) =>
    Object.fromEntries(forms.map(({ count, form }) => [`${count} rows`, () => void work(form)]));

  // Goes up with each change in whichever form, so no form gets the quantity it already has. An
  // equal one would leave the total as it was, and `changeQuantity` would throw.
  let quantity = 10;
  await compare(
    `Open ${name}`,
    Object.fromEntries(
      forms.map(({ count }) => [`${count} rows`, () => openForm(template, dataOf(count)).close()]),
    ),
  );
  await compare(
    `Change one value in ${name}`,
    works((form) => changeQuantity(form, ++quantity)),
  );
  await compare(
    `Delete a row in the middle of ${name}, and add one`,
    works((form) => {
      const container = form.find("rows");
      // With 1000 rows this is 500. Deleting and adding at the same place keeps the count, so
      // later runs meet a form of the same size.
      const middle = Math.floor(form.document.countData("rows") / 2);
      if (container instanceof Table) {
        container.deleteRows(middle);
        container.insertRows(middle);
      } else {
        (container as DynamicPanel).removeChild(middle);
        (container as DynamicPanel).addChild(middle);
      }
    }),
  );
  await compare(
    `Check ${name} at exit`,
    works((form) => {
      // The figure holds this change as well as the check, so each check meets a form that was
      // just changed.
      changeQuantity(form, ++quantity);
      form.controller.beforeExit();
    }),
  );
  for (const { form } of forms) form.close();
});

/**
 * Two rows give rows.0.qty 0, rows.0.price 2, rows.1.qty 1 and rows.1.price 2. The sums are left
 * to the formula.
 */
function dataOf(rows: number): Record<string, unknown> {
  return Object.fromEntries(
    Array.from({ length: rows }, (_, row) => [
      [`rows.${row}.qty`, row],
      [`rows.${row}.price`, 2],
    ]).flat(),
  );
}

/**
 * Changes the first column of the fourth row, through the grid's editing or through the field.
 * From 3 to 11 at a price of 2, the total must grow by 16. The comparison at the end stops the run
 * if the calculation didn't happen within the measured time.
 */
function changeQuantity({ find, form, document }: ReturnType<typeof openForm>, quantity: number): void {
  const total = document.getValue("total");
  const rows = find("rows");
  if (rows instanceof Table) {
    const { grid, source } = rows;
    grid.editing.change(source.records[3], grid.columns.every[0], quantity);
  } else {
    find<BaseField>("rows.3.qty").setValue(quantity);
    form.values.flush();
  }
  if (document.getValue("total") === total) throw new Error("The total didn't follow.");
}
