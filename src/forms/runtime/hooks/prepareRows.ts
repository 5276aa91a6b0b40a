import { countRows, readMeasurements, readTable } from "../../../base/calculation/readRows";
import { rowsWithEntries } from "../../../base/calculation/withRowsCounted";
import { nameEntries } from "../../../base/templates/nameEntries";
import type { PageComponent } from "../../../base/templates/PageComponent";
import type { BlockTable } from "../../controls/measurements/BlockTable";
import type { Repeatable } from "../../controls/rows/Repeatable";
import type { Table } from "../../controls/tables/Table";
import type { OpenForm } from "../OpenForm";
import { hideEmpty } from "./prepareField";

/** Gives a repeatable panel or page set the number of rows that it begins with. */
export function prepareRows(form: OpenForm, container: Repeatable): void {
  const { dataKey } = container;
  if (!dataKey) return;
  const { document, repeaters } = form;
  const settings = { xtype: container.type, rows: container.get("rows") };
  const rowsAtStart = countRows(form, dataKey, settings, form.isReadOnly);
  if (rowsAtStart === 0 && container.type === "dynamicpanel" && form.isReadOnly) {
    container.lock({ rows: 0 });
    return;
  }
  const holdsEntries = rowsWithEntries(document, form.template);
  container.set({
    rowsAtStart,
    ...(repeaters.isTarget(dataKey) && { toolbar: false }),
    isRowEmpty(row: number) {
      container.children[row]?.flush(); // what is typed and not written yet
      form.values.flush();
      return !holdsEntries(`${container.dataKey}.${row}`);
    },
  });
  if (container.type === "dynamicpages") form.captions.follow(container);
}

/** Gives a table its rows. One that shows another one's can't add or remove any. */
export function prepareTable(form: OpenForm, table: Table): void {
  const { dataKey } = table;
  if (!dataKey) return;
  const columns = table.get("columns") as PageComponent[];
  const { rows, shared, ...repeated } = readTable(form, dataKey, { columns, rows: table.get("rows") });
  table.set({
    startRows: Array.from(rows, (row) => ({ ...row, ...shared })),
    ...repeated,
    ...(form.mode === "print" && { height: undefined }),
  });
}

/** Gives a measurement table its rows and its format. */
export function prepareMeasurements(form: OpenForm, table: BlockTable): void {
  const { dataKey } = table;
  if (!dataKey) return;
  form.measurements.take(table);
  const format = form.document.getValue(`${dataKey}-format`);
  if (format !== null) table.set({ format });
  const rows = readMeasurements(form, dataKey);
  if (rows.length === 0) {
    hideEmpty(form, table);
    return;
  }
  const value = Array.from(rows, (row) => row ?? {});
  // What the user has chosen is stored as the number of all samples.
  const sampleCount = form.document.getValue(`${dataKey}-sampleCount`);
  const blocks = nameEntries(value, table.itemsName)?.names.length;
  if (table.blockSizeAdjust && typeof sampleCount === "number" && sampleCount > 0 && blocks)
    table.set({ blockSize: Math.ceil(sampleCount / blocks) });
  table.set({ value });
}
