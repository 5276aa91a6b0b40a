import { sumOf } from "../../../base/numbers/decimals";
import { parseNumber, plainNumber } from "../../../base/numbers/numberFormat";
import { limitError } from "../../../base/numbers/numberLimits";
import { NOT_DETECTED, USUAL_SIGN } from "../../../base/templates/controlTypes";
import "../../../ui/fields/ComboBox";
import type { ColumnSettings } from "../../../ui/grid/columns/ColumnSettings";
import { numberColumn } from "../../../ui/grid/columns/kinds/numberColumn";
import { rowNumberColumn } from "../../../ui/grid/columns/kinds/rowNumberColumn";
import { textColumn } from "../../../ui/grid/columns/kinds/textColumn";
import type { BlockRow } from "./BlockRow";
import { headerText } from "./blockColumns";
import type { ChemicalTable } from "./ChemicalTable";
import { NO_RESULT, readSample } from "./readSample";
import "./SampleField";
import { showNumber } from "../../../base/numbers/shownNumbers";

type Column = ColumnSettings<BlockRow>;

/** Limits can be very small: nothing of what is entered is lost, or left out of the cell. */
const exact = { format: "0.0##########", decimalPrecision: 12 };
const line = () => "grid-cell-border-right";
/** As they are pasted. Any other, such as ">", would turn a limit round. */
const SIGNS = new Map([
  ["<", "<"],
  ["<=", "<="],
  ["≤", "<="],
]);

/** What was looked for, by which method, and how much of it is allowed. */
export function metaColumnsOf(table: ChemicalTable): Column[] {
  const { casWidth, parameterWidth, methodWidth, unitWidth, mdlWidth, signWidth, limitPerValue } = table;
  const hidden = table.isNarrow;
  const common = { cellWrap: true, editor: {} };
  return [
    rowNumberColumn({ width: table.posWidth, hidden }),
    textColumn({ ...common, dataIndex: "cas", text: "CASRN", width: casWidth, leastWidth: 56, hidden }),
    textColumn({
      ...common,
      dataIndex: "parameter",
      text: "Parameter",
      minWidth: parameterWidth,
      leastWidth: 96,
      flex: 1,
      locked: table.isNarrow,
      renderSummary: () => (table.summary ? "Sum" : ""),
    }),
    textColumn({
      ...common,
      dataIndex: "method",
      text: "Test Method",
      minWidth: methodWidth,
      flex: 1,
      hidden: !table.methodEditable,
    }),
    textColumn({
      ...common,
      dataIndex: "unit",
      text: "Unit",
      width: unitWidth,
      leastWidth: 46,
      align: "center",
    }),
    ...(mdlWidth > 0 ? [amountColumn({ dataIndex: "mdl", text: "MDL", width: mdlWidth, hidden })] : []),
    {
      dataIndex: "sign",
      text: "Sign",
      width: signWidth,
      leastWidth: 32,
      align: "center",
      toText: (value) => String(value || USUAL_SIGN),
      renderSummary: () => "",
      editor: { xtype: "combo", items: [{ t: "<" }, { t: "<=" }], editable: false, openOnFocus: true },
      endsOnPick: true,
      parse: (text) => SIGNS.get(text.trim()),
      changes: (value) => ({ sign: value === "<" ? "<" : null }),
      cellClass: limitPerValue ? line : undefined,
    },
    {
      ...limitColumn(table, { dataIndex: "limit", cellClass: line }),
      hidden: limitPerValue,
    },
  ];
}

/** What was found in a sample, after its limit where it has one of its own. */
export function sampleColumnsOf(table: ChemicalTable, sample: string): Column[] {
  const text = headerText(sample);
  const value: Column = {
    dataIndex: table.valueKey(sample),
    text,
    width: table.valWidth,
    leastWidth: 80, // a number beside the editor's arrow
    align: "center",
    toText: showSample,
    copyValue: (row) =>
      row.get(table.valueKey(sample)) === NOT_DETECTED ? "ND" : row.get(table.valueKey(sample)),
    places: exact.decimalPrecision,
    parse: readPasted,
    validate: (found) => (typeof found === "string" ? NO_RESULT : undefined),
    editor: { xtype: "vexo-samplefield", afterPick: () => leaveEditor(table) },
    cellClass(found, row) {
      if (found === NOT_DETECTED || typeof found !== "number") return "grey-text";
      return table.isOverLimit(found, sample, row) ? "out-of-tolerance" : undefined;
    },
    cellNote: (found, row) => (table.isOverLimit(found, sample, row) ? "Out of tolerance" : undefined),
    summaryType: table.summary ? sumOfFound : undefined,
    renderSummary: (sum) => (typeof sum === "number" ? plainNumber(sum) : ""),
  };
  if (!table.limitPerValue) return [value];
  const limit = limitColumn(table, {
    dataIndex: table.limitKey(sample),
    cellClass: () => "grid-cell-spec",
  });
  return [limit, value];
}

/** A text that is no result stays a text, which no cell takes. */
function readPasted(text: string): unknown {
  const found = readSample(text, parseNumber);
  return found === undefined ? text : found;
}

function limitColumn({ limitWidth }: ChemicalTable, settings: Column): Column {
  return amountColumn({ text: "Limit", width: limitWidth, emptyCellText: "None", ...settings });
}

function amountColumn(settings: Column): Column {
  return numberColumn({
    align: "center",
    leastWidth: 38,
    toText: showAmount,
    validate: (value) => limitError(value, { minValue: 0 }),
    cellTip: (value) => (showAmount(value).length > 5 ? showAmount(value) : undefined),
    ...settings,
    editor: { minValue: 0, decimalPrecision: exact.decimalPrecision },
  });
}

function showAmount(value: unknown): string {
  return showNumber(value, exact.format);
}

function showSample(found: unknown): string {
  if (found === NOT_DETECTED) return "ND";
  return typeof found === "number" ? plainNumber(found) : "—";
}

/** Nothing, and not zero, for a sample that wasn't tested. */
function sumOfFound(values: readonly unknown[]): number | undefined {
  const found = values.filter((value) => typeof value === "number" && value !== NOT_DETECTED) as number[];
  return found.length > 0 ? sumOf(found) : undefined;
}

/** What is chosen from the list is all that there is to enter. A key that chose it has gone on by itself. */
function leaveEditor({ surface }: ChemicalTable): void {
  const editing = surface.grids.find((grid) => grid.editing.edit)?.editing;
  const edit = editing?.edit;
  queueMicrotask(() => {
    if (edit && editing?.edit === edit) editing.enter();
  });
}
