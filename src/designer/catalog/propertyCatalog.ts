import { regex } from "../../base/text/strings";
import {
  addDefault,
  color,
  count,
  type Descriptors,
  dropDown,
  inGroup,
  number,
  range,
  text,
  textArea,
  validated,
  yesNo,
} from "./descriptors";

const description = inGroup("Description", {
  title: text("Title"),
  caption: text("Caption"),
  fieldLabel: text("Label"),
  boxLabel: text("Right Label"),
  text: text("Text"),
  emptyText: text("Placeholder Text"),
  tooltip: text("Help Text"),
  value: text("Value (Not Saved)", { tip: "Default value that is not saved." }),
  checked: yesNo("Default (Not Saved)", { unset: false, tip: "Default value that is not saved." }),
  fullPath: yesNo("Full Path 1.2.3", { unset: false, tip: "Show full nesting hierarchy." }),
  startCount: number("Start Count", { unset: 1 }),
  prefix: text("Prefix"),
  suffix: text("Suffix"),
  icon: text("Icon", { tip: "Supports Font Awesome, e.g. f067 for +" }),
  labelHeader: text("Items Header"),
  blockEmptyText: text("Block Placeholder Text", { tip: "Enter Sizes... or similar." }),
  rowEmptyText: text("Row Placeholder Text", { tip: "Select Measurement Point... or similar." }),
  hideHeaders: yesNo("Hide Headers", { unset: false }),
  group: text("Group By Column", { names: "column" }),
  emptyCellText: text("Placeholder Text"),
});

const validation = inGroup("Validation", {
  maxLength: number("Max Value Length", { unset: "unlimited" }),
  minValue: number("Min Value"),
  maxValue: number("Max Value"),
  allowBlank: yesNo("Allow Empty", { unset: true, tip: "Set to false to make field required." }),
  vtype: dropDown(
    "Validation",
    addDefault({
      Alpha: "alpha",
      Alphanumeric: "alphanum",
      Email: "email",
      "Location (DD/DMS)": "location",
      URL: "url",
    }),
  ),
  regex: text("Regex", {
    tip: "Regular expression field validation. Use for complex requirements, e.g. ^[0-9A-Z]{5,8}$",
  }),
  readOnly: yesNo("Read-Only", { unset: false }),
  lockOnChange: yesNo("Lock After Change", { unset: false, tip: "Locks field immediately after editing." }),
  forceSelection: yesNo("Allow List Only", { unset: false }),
  allowParentSelection: yesNo("Allow Parent Selection", { unset: false }),
  editable: yesNo("Typing Enabled", { unset: true, tip: "Set to false to prevent keyboard." }),
  outTolFactor: number("Out-of-Tol. Factor", {
    unset: 1,
    tip: "Multiplies tolerances before showing values out-of-spec.",
  }),
  blockForceSelection: yesNo("Block Allow List Only", { unset: false }),
  parametersReadOnly: yesNo("Parameters Read-Only", {
    unset: false,
    tip: "User can only edit measurement values.",
  }),
  disableAlbum: yesNo("Disable Album", { unset: false }),
  picker: yesNo("Picker", { unset: false, tip: "Select from different sources on mobile." }),
});

const data = inGroup("Data", {
  increment: number("Time Steps (min)", { unset: 15 }),
  saveValue: yesNo("Save Value", { unset: false, tip: "Saves the value as usable data." }),
  defaultValue: text("Default Value", { names: "field:value" }),
  decimalPrecision: count("Decimal Precision", 20, { unset: 2 }),
  clearHiddenData: yesNo("Clear Hidden Data", {
    unset: false,
    tip: "Deletes the value if field is hidden and validation passes when closing the form.",
  }),
  dataType: dropDown(
    "Data Type",
    addDefault({ Text: "string", Number: "number", Date: "date", Time: "time", "True/False": "boolean" }),
    { unset: "Text" },
  ),
  foreignKeyTpl: text("FK String Templates", {
    tip: "The string templates of the foreign key (comma separated if multiple), e.g. {a},{b}",
  }),
  foreignKeyTemplateId: text("FK Template Id", { tip: "Paste the id of the destination template here." }),
  filterValue: text("Filter By Text", {
    tip: "Filter list by this value (applies to filter column of list).",
  }),
  filterUnique: yesNo("Filter Unique Values", {
    unset: false,
    tip: "Remove duplicates which have been selected in another field in a nested list.",
  }),
  list: text("List", { tip: "Select applicable list." }),
  dataListT: text("Data List Text Key", {
    names: "listed field",
    tip: "Generates a list from data in the form or a data view. Use for the displayed value, e.g. a.b",
  }),
  dataListV: text("Data List Value Key", {
    names: "listed field",
    tip: "Generates a list from data in the form or a data view. Use for values that are different from the displayed value, e.g. a.b",
  }),
  dataListF: text("Data List Filter Key", {
    names: "listed field",
    tip: "Generates a list from data in the form or a data view. Use for filter values of the list, e.g. a.b",
  }),
  saveCustomFields: yesNo("Save Custom Fields", {
    unset: false,
    tip: "Saves all custom fields from the underlying list if available.",
  }),
  showAdvancedSearch: dropDown(
    "Show Advanced Search",
    addDefault({ "Button & Typing": "optional", "Button Only": "only" }),
    { tip: "Make advanced list search window available to the user." },
  ),
  mpList: text("Measure. Points List", { tip: "Select drop-down list for measurement points." }),
  singleTolerance: yesNo("Single Tolerance", {
    unset: false,
    tip: "Lower and upper tolerance are the same.",
  }),
  absoluteValues: yesNo("Absolute Values", {
    unset: false,
    tip: "User enters absolute measurements and not deviation.",
  }),
  blockSize: number("Block Size", { unset: 3, tip: "Number of samples per size or specification." }),
  blockSizeAdjust: yesNo("Block Size Adjust", { unset: false, tip: "Sample size can be entered by user." }),
  blockDefaultValue: number("Block Default Value", {
    tip: "Default value for measurement data points. If not set, values are null.",
  }),
  blockOptions: text("Block Select Options", {
    unset: "comma-separated list",
    tip: "Sizes, specifications etc.",
  }),
  blockDataListT: text("Block List Key", {
    names: "field",
    tip: "Generates a drop-down from a list in the form. Use for the displayed value and type the field Id of the source, e.g. a.b",
  }),
  blocksEditable: yesNo("Blocks Editable", { unset: true }),
  limitPerValue: yesNo("Limit Per Value", { unset: false, tip: "Each value has its own limit." }),
  summary: yesNo("Summary", { unset: false }),
  summaryType: dropDown(
    "Summary Type",
    addDefault({ Sum: "sum", Average: "average", Min: "min", Max: "max", Count: "count" }),
  ),
  source: text("Source Key", { names: "field", tip: "Use the field Id of the source, e.g. a.b" }),
  destination: text("Destination Key", {
    names: "field",
    tip: "Use the field Id of the destination, e.g. a.b",
  }),
  linkKey: text("Link Key", {
    names: "field",
    tip: "Link fields for various functionality, e.g. translating lists. Use the field Id of the source, e.g. a.b",
  }),
  linkType: dropDown("Link Type", { Form: "form", "Data View": "dataview" }, { unset: "Form" }),
  dataViewName: text("Data View", { tip: "Select target data view." }),
  delimiter: text("Delimiter", { unset: "Single Value", tip: "Separator when listing multiple values." }),
  autofill: dropDown(
    "Autofill Type",
    addDefault({
      "Date/Time": "date",
      "Account Code": "accountcodename",
      "Account Short Name": "accountshortname",
      "User ID": "userid",
      "User Full Description": "user",
      "User Name": "userrealname",
      "User Email": "email",
      "Reinspection Index": "copyindex",
      "Short ID (8 chars)": "simpleid",
      "Unambiguous ID (12 chars)": "nanoid",
    }),
    { tip: "Automatically fills the field if empty." },
  ),
  autofillPrefix: text("Autofill Prefix", { tip: "Adds a prefix to autofilled values." }),
  passToChildren: yesNo("Pass to Children", {
    unset: false,
    tip: "Makes attachments available on child documents.",
  }),
  passToPartners: yesNo("Pass to Partners", {
    unset: false,
    tip: "Makes attachments available for partners.",
  }),
  batchPluckKey: validated("Batch Mode Field Key", regex.singleKey, {
    names: "field",
    tip: "Input the key of a table / dynamic box (e.g. a) to let the user select rows for batch creation of forms.",
  }),
});

const style = inGroup("Style", {
  hideTrigger: yesNo("Hide Buttons", { unset: true, tip: "Set to false to show up/down buttons." }),
  labelSeparator: text("Label Separator"),
  voidColor: color("Color Void Dest.", { tip: "Color if destination is hidden." }),
  trackColor: color("Color Target Dest.", { tip: "Color if destination is visible." }),
  columnLines: yesNo("Column Lines", { unset: false }),
  style: text("CSS Style"),
  labelStyle: text("Label CSS Style"),
  fieldStyle: text("Field CSS Style"),
  style_border: text("Border (deprecated)"),
  style_borderColor: color("Border Color"),
  style_borderRadius: number("Border Radius"),
  style_borderStyle: text("Border Style"),
  style_borderWidth: number("Border Width"),
  style_boxShadow: dropDown("Border Shadow", addDefault({ Yes: "0px 0px 6px #aaa" }), { unset: "None" }),
  "style_font-size": number("Font Size"),
  "style_line-height": number("Line Height"),
  "style_font-weight": dropDown("Font Weight", addDefault({ Normal: "normal", Bold: "bold" }), {
    unset: "Normal",
  }),
  "style_font-style": dropDown("Font Style", addDefault({ Normal: "normal", Italic: "italic" }), {
    unset: "Normal",
  }),
  color: color("Text Color"),
  style_color: color("Text Color"),
  background: color("Background Color"),
  backgroundColor: color("Background Color"),
  "style_background-color": color("Background Color"),
  "bodyStyle_background-color": color("Background Color"),
  header_style: text("Header CSS Style"),
  locationFormat: dropDown(
    "Location Format",
    addDefault({ DMS: "dms", "DMS (accuracy)": "dms(a)", DD: "dd", "DD (accuracy)": "dd(a)" }),
    { unset: "DMS (accuracy)" },
  ),
});

const layout = inGroup("Layout", {
  labelAlign: dropDown("Label Position", addDefault({ Left: "left", Top: "top" })),
  pickerAlign: text("Drop-down Alignment", {
    tip: "Default is tl-bl? which stands for picker top-left, field bottom-left. Possible values are l (left) r (right) t (top) b (bottom) c (center) and ? to keep picker inside the screen.",
  }),
  toolbar: yesNo("Toolbar Visible", { unset: false }),
  toolbarDock: dropDown(
    "Toolbar Position",
    addDefault({ Top: "top", Bottom: "bottom", Left: "left", Right: "right" }),
  ),
  toolbarPack: dropDown("Toolbar Alignment", addDefault({ Start: "start", Center: "center", End: "end" })),
  toolbarAddText: text("Toolbar + Label", { unset: "Add", tip: "The button's text for +" }),
  toolbarRemoveText: text("Toolbar - Label", { unset: "Remove", tip: "The button's text for -" }),
  hidden: yesNo("Hidden", { unset: false }),
  posWidth: range("Position Width", 1, { tip: "Width of the position column." }),
  specWidth: range("Spec Width", 1, { tip: "Width of the specification column." }),
  valWidth: range("Value Width", 1, { tip: "Width of the value column." }),
  mdlWidth: range("MDL Width", 0, { tip: "Width of the MDL column. Set to 0 to hide." }),
  cellWrap: yesNo("Multi-Line", { unset: false }),
  locked: yesNo("Freeze Column", { unset: false, tip: "Frozen Columns are locked to the left." }),
  align: dropDown("Column Alignment", addDefault({ Left: "left", Center: "center", Right: "right" })),
  flex: number("Flex"),
  width: validated("Width", /^\d+%?$/),
  height: text("Height"),
  minWidth: number("Min Width"),
  maxWidth: number("Max Width"),
  minHeight: number("Min Height"),
  maxHeight: number("Max Height"),
  multiline: { ...yesNo("Multiline", { unset: false }), persist: false },
  grow: yesNo("Grow", { unset: true }),
  growMin: range("Start Height", 32, { unset: 32 }),
  labelWidth: number("Label Width", { unset: 100 }),
  layout_type: dropDown(
    "Layout Type",
    addDefault({
      Coordinates: "absolute",
      Vertical: "vbox",
      Horizontal: "hbox",
      Grid: "grid",
      Table: "table",
    }),
  ),
  layout_pack: dropDown(
    "Layout Start",
    addDefault({ "Left / Top": "start", Middle: "center", "Right / Bottom": "end" }),
  ),
  padding: text("Inner Spacing", {
    tip: "See CSS padding. Up to 4 pixel values that start at the top and circle clock-wise, e.g. 20 10",
  }),
  layout_padding: text("Inner Spacing", {
    tip: "See CSS padding. Up to 4 pixel values that start at the top and circle clock-wise, e.g. 20 10",
  }),
  margin: text("Outer Spacing", {
    tip: "See CSS margin. Up to 4 pixel values that start at the top and circle clock-wise, e.g. 20 10.",
  }),
  defaults_margin: text("Children Spacing", {
    tip: "See CSS margin. Up to 4 pixel values that start at the top and circle clock-wise, e.g. 20 10",
  }),
  x: number("X (Horizontal Axis)"),
  y: number("Y (Vertical Axis)"),
  columns: range("Columns", 0),
  layout_columns: range("Columns", 0, { unset: "auto" }),
  vertical: yesNo("Vertical"),
  colspan: range("Column Span", 1, { unset: 1 }),
  rowspan: range("Row Span", 1, { unset: 1 }),
  printSpacingAfter: number("Print Spacing After", {
    unset: "Full Page Break",
    tip: "Full page break if empty or spacing to next page in pixels when printing a PDF.",
  }),
  hideOnPrint: yesNo("Hide on Print", { unset: false, tip: "Hide field when printing a PDF." }),
  hideEmpty: yesNo("Hide If Empty", { unset: false, tip: "Hide field if empty when printing." }),
  hideEmptyChildren: yesNo("Hide Empty Children", {
    unset: false,
    tip: "Hide empty children boxes. These only become visible when navigated to with a shortcut or controlled in other ways.",
  }),
});

const others = inGroup("Others", {
  htmlEncode: yesNo("HTML Encode", { unset: false, tip: "Safety feature to prevent XSS on this field." }),
  resultFormat: yesNo("Show Format", { unset: false, tip: "Show detected format, e.g. barcode type" }),
  contentTpl: textArea("Content Template", {
    tip: "Builds the output content from document keys, e.g. Description: {a}",
  }),
  pagesTotalKey: text("Pages Total Key", {
    names: "field",
    tip: "Default total number of pages. Use the field Id of the source, e.g. a",
  }),
  blockSpecRegex: text("Block Spec Regex"),
  enableRowMove: yesNo("Enable Row Move", { unset: false }),
  clipboard: yesNo("Clipboard", { unset: false, tip: "Enable copy&paste from/to Excel." }),
  disableSelection: yesNo("Disable Selection", { unset: false }),
  rows: count("Number of Rows", 1000, { unset: 1 }),
  cols: count("Number of Columns", 100),
  insertAt: number("Insert New At", { unset: "end" }),
  skip: yesNo("Skip Page", { unset: false }),
  tool: dropDown(
    "Sketch Tool",
    addDefault({
      Pen: "pen",
      Arrow: "arrow",
      "Double Arrow": "doubleArrow",
      Rectangle: "rectangle",
      Ellipse: "ellipse",
    }),
    { unset: "Pen" },
  ),
  notesVisibilityMode: dropDown(
    "Notes Visibility",
    addDefault({ Collapsed: "collapse", "All Expanded": "expand", "All Expanded & Print": "front" }),
    { unset: "Collapsed" },
  ),
  longEdge: number("Pixels Long Edge", { unset: 1000 }),
  duration: number("Max. Time (sec)", { unset: 30 }),
  printSizeFactor: number("Print Size Factor", { unset: 1 }),
  file: text("File"),
  multiple: yesNo("Select Multiple", { unset: false, tip: "Allows to select multiple at once." }),
  burstMode: yesNo("Photo Burst Mode", { unset: false, tip: "Opens the camera until the user cancels." }),
});

const ofComponents = { ...description, ...validation, ...data, ...style, ...layout, ...others };

/** The properties that the editor of a table column has, too. */
const ofEditors = [
  "allowBlank",
  "vtype",
  "regex",
  "forceSelection",
  "editable",
  "increment",
  "filterValue",
  "filterUnique",
  "dataListT",
  "dataListV",
  "dataListF",
  "saveCustomFields",
  "showAdvancedSearch",
  "passToChildren",
  "passToPartners",
];

/** Every property that the designer offers, by its flat name. `descriptorsFor` adds what depends on the selection. */
export const propertyCatalog: Descriptors = {
  ...ofComponents,
  ...Object.fromEntries(ofEditors.map((name) => [`editor_${name}`, ofComponents[name]])),
};
