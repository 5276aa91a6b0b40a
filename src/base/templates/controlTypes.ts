import type { KeyMapRow, ListBinding } from "./KeyMapRow";
import type { PageComponent } from "./PageComponent";

/** One value that a control stores under its data key. */
export interface StoredValue {
  /** Follows the control's key; empty for the value itself. */
  key: string;
  /** Follows the control's readable name; null gives the value no name. */
  name: string | null;
  type: string;
  label?: string;
  indexed?: boolean;
  /** Never found by searches, whatever the control says. */
  noIndex?: boolean;
  isProtectedData?: boolean;
  export?: boolean;
  /** Holds what was chosen from the control's list, or from the list of the property named. */
  listReferenceProperty?: true | string;
  /** The value belongs to a part of the control, such as a table's column. */
  isItem?: boolean;
  /** The list that this part is bound to. */
  listReference?: ListBinding;
}

/** The values of a control that depend on its settings. */
type StoredValuesOf = (
  component: PageComponent,
  schemaOf: (component: PageComponent) => KeyMapRow[],
) => StoredValue[];

/** What is known of a type of control without creating one. */
export interface ControlType {
  /** The type's own list: types built on it don't take it over. Without one, a control stores one plain value. */
  keyMapDefs?: readonly StoredValue[] | StoredValuesOf;
  /** Type of the plain value; text when not given. */
  dataType?: "number" | "date" | "time" | "boolean" | "file" | "attachment";
  /** Which numbers it takes where the template doesn't say so, by the same settings as there. */
  numbers?: { minValue?: number; maxValue?: number; decimalPrecision?: number };
  isFormField?: boolean;
  isMeasurementTable?: boolean;
  /** What lies under the control's key belongs to it: it is no container. */
  hasSchema?: boolean;
  /** It stands in tables only. */
  isColumn?: boolean;
  /** It can stand in a group of buttons, which holds nothing else. */
  isChoice?: boolean;
  /**
   * Documents keep these settings as they were when they were begun (`formerSettings.ts`): those that say what is shown while
   * nothing is entered, and those that say what stored values mean. "files" are the template's own.
   */
  proposals?: readonly string[];
  lasting?: readonly string[];
}

const listValue: StoredValue[] = [
  { key: "", name: "", type: "string", listReferenceProperty: true },
  { key: "-display", name: "-display", type: "string" },
  { key: "-filter", name: "-filter", type: "string", noIndex: true },
];

const CHOICES = "._";
const tagValues: StoredValue[] = [
  { key: CHOICES, name: ".Value", type: "string", listReferenceProperty: true },
  { key: `${CHOICES}-display`, name: ".Value-display", type: "string" },
];

const drawing: StoredValue[] = [
  { key: "", name: "", type: "file" },
  { key: "-notes", name: "-notes", type: "string" },
];

const measurements: StoredValue[] = [
  { key: "-format", name: "-format", type: "string" },
  { key: "-defectiveCount", name: "-defectiveCount", type: "number" },
  { key: "-sampleCount", name: "-sampleCount", type: "number" },
  { key: ".pos", name: ".Position", type: "string" },
  { key: ".mp", name: ".MeasurementPoint", type: "string", listReferenceProperty: "mp" },
  { key: ".mp-display", name: ".MeasurementPoint-display", type: "string" },
  { key: ".lowTol", name: ".LowerTolerance", type: "number" },
  { key: ".uppTol", name: ".UpperTolerance", type: "number" },
  { key: ".sizes.name", name: ".Sizes.Name", type: "string" },
  { key: ".sizes.spec", name: ".Sizes.Spec", type: "number" },
  { key: ".sizes.measurements._", name: ".Sizes.Measurements.Value", type: "number" },
];

const chemicalTests: StoredValue[] = [
  { key: ".cas", name: ".CAS", type: "string" },
  { key: ".parameter", name: ".Parameter", type: "string" },
  { key: ".method", name: ".Method", type: "string" },
  { key: ".unit", name: ".Unit", type: "string" },
  { key: ".mdl", name: ".MDL", type: "number" },
  { key: ".sign", name: ".Sign", type: "string" },
  { key: ".limit", name: ".Limit", type: "number" },
  { key: ".samples.name", name: ".Samples.Name", type: "string" },
  { key: ".samples.limit", name: ".Samples.Limit", type: "string" },
  { key: ".samples._", name: ".Samples.Value", type: "number" },
];

/** What a chemical test table stores for a result below what its method can detect. */
export const NOT_DETECTED = -1;
/** What it shows before a limit for which it stores no sign. */
export const USUAL_SIGN = "≤";

const matrix: StoredValue[] = [
  { key: ".label", name: ".Label", type: "string" },
  { key: ".items.name", name: ".Items.Name", type: "string" },
  { key: ".items._", name: ".Items.Value", type: "number" },
];

/** What holds a number in the rows of measurement tables, such as "uppTol", and "_" in each of their blocks. */
export const measuredNumbers: ReadonlySet<string> = new Set(
  [...measurements, ...chemicalTests, ...matrix]
    .filter(({ key, type }) => type === "number" && key.startsWith("."))
    .map(({ key }) => key.slice(key.lastIndexOf(".") + 1)),
);

const field: ControlType = { isFormField: true, proposals: ["value", "checked"] };
/** Nobody fills it in: it belongs to the page, as labels do. */
const notice: ControlType = { isFormField: true, lasting: ["value"] };
const choice: ControlType = { ...field, dataType: "boolean", isChoice: true };
const column: ControlType = { isColumn: true };
const listField: ControlType = { ...field, keyMapDefs: listValue };
const measurementTable: ControlType = { isMeasurementTable: true, hasSchema: true };

const types = new Map<string, ControlType>(
  Object.entries({
    textfield: field,
    textarea: field,
    displayfield: notice,
    infofield: notice,
    pagenumber: field,
    pagestotal: field,
    "vexo-qrcode": notice,
    numberfield: { ...field, dataType: "number", numbers: { decimalPrecision: 2 } },
    "vexo-fractionfield": { ...field, dataType: "number", numbers: { decimalPrecision: 12 } },
    touchslider: { ...field, dataType: "number", numbers: { minValue: 0, maxValue: 100 } },
    datefield: { ...field, dataType: "date" },
    timefield: { ...field, dataType: "time" },
    checkbox: choice,
    radio: choice,
    checkboxgroup: field,
    radiogroup: field,

    combo: listField,
    multilinecombo: listField,
    "vexo-treecombo": listField,
    "vexo-multilinetreecombo": listField,
    tagfield: field,
    "vexo-tagfield": { ...field, keyMapDefs: tagValues },
    "vexo-treetagfield": { ...field, keyMapDefs: tagValues },

    photofield: { dataType: "file" },
    video: { dataType: "file" },
    canvas: { dataType: "file", keyMapDefs: drawing, lasting: ["files"] },
    attachmentbutton: { dataType: "attachment" },

    table: { hasSchema: true, keyMapDefs: valuesOfTable },
    gridcolumn: column,
    countercol: column,
    gridcol: column,
    numbercol: { ...column, dataType: "number", numbers: { decimalPrecision: 2 } },
    datecol: { ...column, dataType: "date" },
    timecol: { ...column, dataType: "time" },
    listcol: column,
    checkcol: { ...column, dataType: "boolean" },
    infocol: column,
    "vexo-formlinkcol": column,
    shortcutcol: column,
    "vexo-attachmentcol": column,

    measurementtable: {
      ...measurementTable,
      keyMapDefs: measurements,
      lasting: ["absoluteValues", "outTolFactor", "singleTolerance", "blockSpecRegex", "blockSize"],
    },
    chemicaltesttable: { ...measurementTable, keyMapDefs: chemicalTests, lasting: ["limitPerValue"] },
    matrixtable: { ...measurementTable, keyMapDefs: matrix },
  } satisfies Record<string, ControlType>),
);

const unknown: ControlType = {};

/** The facts of a type, by its name. Types that store nothing of their own, and unknown ones, have none. */
export function controlType(xtype: string): ControlType {
  return types.get(xtype) ?? unknown;
}

/**
 * Whether a control finds all that one of another type can have stored under its key, and shows it. Several choices take in a
 * single value, texts any value, and a photo can be drawn on.
 */
export function findsValuesOf(former: string, xtype: string): boolean {
  const [had, has] = [former, xtype].map(firstValueOf);
  if (had.type === "file") return former === xtype || (former === "photofield" && xtype === "canvas");
  const isThere = had.key === has.key || (had.key === "" && has.key === CHOICES);
  return isThere && (had.type === has.type || (has.type === "string" && had.type !== "attachment"));
}

/** Whether a field takes several choices from its list. Each has a row beneath its key. */
export function takesSeveral({ xtype }: Pick<PageComponent, "xtype">): boolean {
  return firstValueOf(xtype).key === CHOICES;
}

function firstValueOf(xtype: string): Pick<StoredValue, "key" | "type"> {
  const { keyMapDefs, dataType: type = "string" } = controlType(xtype);
  return Array.isArray(keyMapDefs) ? keyMapDefs[0] : { key: "", type };
}

/** The cells and column summaries of a table, column by column. */
function valuesOfTable(
  { columns }: PageComponent,
  schemaOf: (component: PageComponent) => KeyMapRow[],
): StoredValue[] {
  if (!Array.isArray(columns)) return [];
  return columns.flatMap((column) => [
    ...(column.key ? [...valuesOfCells(column, schemaOf), ...summaryOf(column)] : []),
    ...valuesOfTable(column, schemaOf),
  ]);
}

function valuesOfCells(
  column: PageComponent,
  schemaOf: (component: PageComponent) => KeyMapRow[],
): StoredValue[] {
  const {
    itemId,
    key,
    keyName,
    label,
    format,
    indexed,
    isProtectedData,
    export: isExported,
    editor,
  } = column;
  const cells: PageComponent = {
    xtype: column.xtype === "listcol" ? "combo" : column.xtype,
    itemId,
    key: `.${key}`,
    keyName: keyName && `.${keyName}`,
    label,
    format,
    indexed,
    isProtectedData,
    export: isExported,
    ...(column.xtype === "listcol" && editor),
  };
  return schemaOf(cells).map((row) => ({ ...row, isItem: true }));
}

function summaryOf({ key, keyName, label, summaryType }: PageComponent): StoredValue[] {
  if (!summaryType) return [];
  return [
    {
      key: `-${key}-${summaryType}`,
      name: keyName ? `-${keyName}-${summaryType}` : null,
      label: label && `${label} (${summaryType})`,
      type: "number",
    },
  ];
}
