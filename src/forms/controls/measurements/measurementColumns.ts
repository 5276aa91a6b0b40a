/*
 * Builds the columns of a measurement table: first the point and its tolerances, then a group for
 * each part of a block, with its nominal measure and a run of values. All amounts go through one
 * number column that also reads fractions, so they are typed and pasted alike. Cells ask the table
 * how a number is written and whether it is out of tolerance, while widths and keys are taken
 * once, when the columns are built.
 */
import { readPaddedFraction } from "../../../base/numbers/fractions";
import { isBlank } from "../../../base/values/isEmpty";
import type { BaseField } from "../../../ui/fields/BaseField";
import type { ComboBox } from "../../../ui/fields/ComboBox";
import "../../../ui/fields/ComboBox";
import { nameOf } from "../../../ui/fields/lists/items";
import "../../../ui/fields/FractionField";
import type { ColumnSettings } from "../../../ui/grid/columns/ColumnSettings";
import { numberColumn } from "../../../ui/grid/columns/kinds/numberColumn";
import { textColumn } from "../../../ui/grid/columns/kinds/textColumn";
import type { DescribedEditor } from "../../../ui/grid/editing/EditorSettings";
import type { BlockRow } from "./BlockRow";
import { headerText } from "./blockColumns";
import type { BlockPart } from "./layOutBlocks";
import type { MeasurementTable } from "./MeasurementTable";

type Column = ColumnSettings<BlockRow>;

/** Where a row has the name that its point had in the template's list. */
export const POINT_NAME = "mp-display";
/** The widths in which "112,5" and "16 1/2" can be read. */
const WHOLE_MEASURE = 48;
const WHOLE_FRACTION = 55;

/** Which point is measured, and how far it may be off. */
export function metaColumnsOf(table: MeasurementTable): Column[] {
  const { posWidth, mpWidth, valWidth, singleTolerance } = table;
  const tolerance = { width: valWidth, leastWidth: 35 };
  // A single tolerance leaves only this column, and what is entered here goes to both fields, so
  // the lower one keeps the same distance.
  const upper = {
    ...tolerance,
    text: singleTolerance ? "±" : "+",
    cellClass: () => "grid-cell-border-right",
  };
  return [
    textColumn({
      dataIndex: "pos",
      text: "#",
      width: posWidth,
      leastWidth: 26,
      hidden: table.isNarrow,
      align: "center",
      locked: true,
      editor: {},
    }),
    textColumn({
      dataIndex: "mp",
      text: "Measurement Point",
      minWidth: mpWidth,
      leastWidth: 92,
      flex: 1,
      cellWrap: true,
      locked: true,
      emptyCellText: table.rowEmptyText,
      cellClass: () => "grid-cell-border-right",
      toText: (value, row) => table.pointText(value, row),
      endsOnPick: true,
      ...(table.mpList ? chosenPoints(table) : { editor: {} }),
    }),
    {
      id: "tolerance",
      text: singleTolerance ? "Tol." : "Tolerance",
      columns: [
        ...(singleTolerance ? [] : [toleranceColumn(table, "lowTol", { ...tolerance, text: "-" })]),
        toleranceColumn(table, "uppTol", upper),
      ],
    },
  ];
}

/** Points from a list. As everywhere in documents, the name of the chosen item stands beside its value. */
function chosenPoints(
  table: MeasurementTable,
): Pick<Column, "changes" | "prepareEditor"> & { editor: DescribedEditor } {
  // Set when an editor is prepared and read when its value is stored: `changes` gets only the
  // value, and the name has to come from the list that offered it.
  let list: ComboBox | undefined;
  return {
    editor: { xtype: "combo", openOnFocus: true, ...table.pointList },
    prepareEditor(field, row) {
      list = field as ComboBox;
      const point = row.get("mp");
      const item = isBlank(point) ? null : list.storedItem(point, row.get(POINT_NAME));
      // Silently, because filling the editor with what the row already has is no change by the
      // user.
      field.silently(() => field.setValue(item));
    },
    changes(value) {
      const item = list?.itemOf(value);
      const name = list && item && nameOf(item, list.displayField);
      // A name that equals the value isn't stored beside it. The undefined then takes the place of
      // the name that an earlier choice has left.
      return { mp: value, [POINT_NAME]: name === value ? undefined : name };
    },
  };
}

/** A block's nominal measure, and its values from `start` up to `end`. */
export function blockColumnsOf(table: MeasurementTable, { block, start, end }: BlockPart): Column[] {
  const specKey = table.getSpecKey(block);
  const wholeMeasure = table.format === "imperial" ? WHOLE_FRACTION : WHOLE_MEASURE;
  // A part from 9 up to 18 gives nine columns, headed 10 to 18, whose keys have the places 9 to
  // 17: people count from one, documents from zero.
  const values = Array.from({ length: end - start }, (_, place) =>
    amountColumn(table, {
      dataIndex: table.valueKey(block, start + place),
      text: String(start + place + 1),
      width: table.valWidth,
      leastWidth: table.absoluteValues ? wholeMeasure : 40,
      cellClass: (value, row) => (table.isOutOfSpec(value, specKey, row) ? "out-of-tolerance" : undefined),
      cellNote: (value, row) => (table.isOutOfSpec(value, specKey, row) ? "Out of tolerance" : undefined),
      editor: { minValue: table.absoluteValues ? 0 : undefined },
    }),
  );
  const spec = amountColumn(table, {
    id: `${specKey} of ${block}`, // several blocks can have the same
    dataIndex: specKey,
    text: "Spec",
    width: table.specWidth,
    leastWidth: wholeMeasure,
    cellClass: () => "grid-cell-spec",
    editor: { minValue: 0 },
  });
  // A block that is cut in two gives groups such as "A from 0" and "A from 9", each with the
  // nominal measure again. The start keeps their ids apart.
  return [{ id: `${block} from ${start}`, text: headerText(block), columns: [spec, ...values] }];
}

/** Tolerances are distances: people also write the lower one with a minus sign. */
function toleranceColumn(table: MeasurementTable, field: "lowTol" | "uppTol", settings: Column): Column {
  return amountColumn(table, {
    ...settings,
    dataIndex: field,
    editor: { minValue: 0 },
    changes: (value) => {
      // Entering -0.5 stores 0.5; whatever is no number stores null, which takes the tolerance
      // away.
      const distance = typeof value === "number" ? Math.abs(value) : null;
      return table.singleTolerance ? { lowTol: distance, uppTol: distance } : { [field]: distance };
    },
  });
}

type AmountSettings = Parameters<typeof numberColumn<BlockRow>>[0];

function amountColumn(table: MeasurementTable, settings: AmountSettings): Column {
  // The editors are merged and not replaced: a caller that sets only `minValue` still gets the
  // fraction field.
  const { parse, ...column } = numberColumn<BlockRow>({
    align: "center",
    toText: (value) => table.numberText(value),
    prepareEditor(field: BaseField) {
      const showDecimal = table.format !== "imperial";
      // A phone's number keys have neither fractions nor, on some of them, a minus sign.
      const isPlain = showDecimal && field.get("minValue") === 0;
      field.set({ showDecimal, inputMode: isPlain ? "decimal" : undefined });
    },
    ...settings,
    editor: { xtype: "vexo-fractionfield", ...settings.editor },
  });
  // Fractions are tried first, and what isn't one goes to the number column's own way of reading.
  // With `??`, a zero that was read counts as read.
  return { ...column, parse: (text, row) => readPaddedFraction(text) ?? parse?.(text, row) };
}
