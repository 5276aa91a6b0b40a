/** A component's properties by their flat names: "style_color" is `color` in its `style`. Null is unset. */
export type Configs = Readonly<Record<string, unknown>>;

/** What the designer knows of a type of component. */
export interface ComponentType {
  /**
   * Two types can share a text, such as "Counter" for counter and countercol, so a type is told
   * apart by its name in the catalog.
   */
  readonly text: string;
  /** The types that it can be placed in. */
  readonly allowParents: readonly string[];
  /** Every property that it offers, with the value that a new component gets. */
  readonly configs: Configs;
  /**
   * True for what is built with keyed, boxes such as dynamicpanel and table among them; plain and
   * branch leave it false.
   */
  readonly hasKey: boolean;
  /**
   * True where nothing can be placed inside, so a box that is converted to such a type cannot keep
   * its content.
   */
  readonly leaf: boolean;
  /** Its key is not added to the data keys of its children. */
  readonly shallow?: boolean;
  /** Where a stored page lists its children, when not under `items`. */
  readonly childProperty?: "columns";
  /** By property and value, the properties that are offered only while it has that value. */
  readonly dependentConfigs?: Readonly<Record<string, Readonly<Record<string, readonly string[]>>>>;
  /** It offers a list with branches, which no data view can supply. */
  readonly isTreeList?: boolean;
}

/** The types that hold fields and other boxes. */
export const containers: readonly string[] = [
  "page",
  "documentheader",
  "documentfooter",
  "container",
  "panel",
  "fieldset",
  "dynamicpanel",
];

/**
 * These groups are built while the module loads, so each has to stand above the ones that use it.
 * The functions further down can already be called here, since function declarations are hoisted.
 */
const border = offer({ style_borderColor: "#707070" }, "style_borderRadius", {
  style_borderStyle: "solid",
  style_borderWidth: 1,
});
/**
 * The layout_type given here is also what descriptorsFor falls back to when a box has none in its
 * own configs.
 */
const box = offer(
  { layout_type: "vbox", width: 1020 },
  border,
  "height minWidth maxWidth minHeight maxHeight style_boxShadow hidden hideOnPrint",
);
/**
 * Comes last in each type that uses it, so what the type says before it holds: touchslider keeps
 * its width of 400 and displayfield its height of 31, though both are unset here.
 */
const field = offer(
  "value source editable readOnly lockOnChange autofill autofillPrefix emptyText maxLength",
  "width height maxWidth labelWidth labelAlign labelSeparator tooltip style labelStyle fieldStyle",
  "hidden hideEmpty hideOnPrint clearHiddenData",
);
const check = offer(
  "checked source fieldLabel readOnly width height maxWidth labelWidth labelAlign labelSeparator",
  "tooltip style labelStyle fieldStyle hideOnPrint clearHiddenData",
);
const group = offer(
  "allowBlank width height maxWidth labelWidth labelAlign labelSeparator",
  "style labelStyle columns vertical hideOnPrint",
);
const action = offer({ width: 40, height: 32 }, "icon text style hidden hideOnPrint");
/**
 * Stands after a column's own properties, so a column that named its own align would keep it
 * instead of "center".
 */
const inputColumn = offer(
  "source readOnly clearHiddenData",
  { align: "center" },
  "width maxWidth flex emptyCellText cellWrap locked hidden",
);

/**
 * The font size is not in here; counter and label name it themselves. Hyphens belong to the name:
 * "style_font-style" is `font-style` in the style.
 */
const font = offer("style_font-style style_font-weight style_color style_background-color");
const media = offer("allowBlank readOnly clearHiddenData", { width: 380, height: 285 }, border);
/**
 * Brings no border: the four tables that take this group add one after their own properties.
 */
const chart = offer(
  { title: "Title" },
  "readOnly",
  { width: 1020 },
  "maxWidth header_style hidden hideEmpty",
  { toolbar: true },
);
const choice = offer("allowBlank regex", { forceSelection: true }, "saveCustomFields");
/**
 * multiline is unset here, yet multilinecombo has true: it passes `multiline: true` before this
 * group, and offer keeps the first. combo passes none, so it gets null.
 */
const list = offer(
  "list dataListT dataListV dataListF filterValue filterUnique fieldLabel",
  choice,
  "pickerAlign",
  { showAdvancedSearch: false },
  "multiline",
  field,
);
const treeList = offer(
  "list filterValue fieldLabel",
  choice,
  "allowParentSelection pickerAlign multiline",
  field,
);
/**
 * A new link has linkType "form", so byLinkType lets it offer the two foreignKey properties at
 * first, and dataViewName only once the value is "dataview".
 */
const link = offer("foreignKeyTemplateId foreignKeyTpl", { linkType: "form" }, "dataViewName");
const shortcut = offer("destination voidColor trackColor defaultValue");
const rowButton = offer("destination hideEmpty", action);

/**
 * Spread after the result of plain, whose allowParents it replaces. The other way round, the
 * containers would win, and page numbers could be placed in any box.
 */
const inBands = { allowParents: ["documentheader", "documentfooter"] };
/**
 * Leaves out gridcolumn, so a counter column and a grouping stand directly in the table, and
 * groupings cannot be nested.
 */
const inTable = { allowParents: ["table"] };
const column = { allowParents: ["table", "gridcolumn"] };
/**
 * With linkType "dataview" a component offers dataViewName and not the other two. Properties that
 * are named under neither value, such as text, do not depend on it.
 */
const byLinkType = {
  dependentConfigs: {
    linkType: { dataview: ["dataViewName"], form: ["foreignKeyTemplateId", "foreignKeyTpl"] },
  },
};

/**
 * The lists in allowParents refer to these names, so both have to be spelled alike. Within an
 * entry, the helper's result comes first and exceptions follow: keyed makes leaf true, and a box
 * with a key, such as dynamicpanel, has to set it back to false. In the calls it is the opposite:
 * a type's own values go before the shared groups, since offer keeps the first.
 */
const types: Record<string, ComponentType> = {
  page: {
    ...branch(
      "Page",
      { caption: "Page", layout_type: "vbox" },
      "style_background-color skip printSpacingAfter hideOnPrint",
    ),
    allowParents: ["dynamicpages"],
  },
  documentheader: branch("Header", "style_background-color", box),
  documentfooter: branch("Footer", "style_background-color", box),
  container: branch("Plain Box", "style_background-color", box),
  panel: branch("Titled Box", { title: "Title" }, "bodyStyle_background-color header_style", box),
  fieldset: branch("Field Group", { title: "Title" }, "style_background-color", box),
  dynamicpages: {
    ...keyed(
      "Dynamic Pages",
      "source width height bodyStyle_background-color readOnly",
      "toolbar toolbarDock toolbarPack toolbarAddText toolbarRemoveText",
    ),
    leaf: false,
    allowParents: ["page"],
  },
  dynamicpanel: {
    ...keyed(
      "Dynamic Box",
      { title: "Title", toolbar: true },
      "source readOnly toolbarDock toolbarPack bodyStyle_background-color header_style",
      "rows insertAt burstMode hideEmpty hideEmptyChildren",
      box,
    ),
    leaf: false,
  },
  counter: keyed(
    "Counter",
    "saveValue width height padding fullPath startCount prefix",
    { suffix: "." },
    "style_font-size",
    font,
  ),
  label: plain(
    "Label",
    { text: "Label" },
    "width height maxWidth padding style_font-size style_line-height",
    font,
  ),

  textfield: keyed("Text", { fieldLabel: "Text" }, "allowBlank vtype regex multiline", field),
  textarea: keyed(
    "Multiline Text",
    { fieldLabel: "Multiline Text", multiline: true },
    "allowBlank vtype regex grow growMin",
    field,
  ),
  displayfield: keyed("Display", { fieldLabel: "Display", height: 31, htmlEncode: true }, "dataType", field),
  infofield: keyed("Info", { width: 21, hideOnPrint: true }, "value height tooltip linkKey"),
  pagenumber: { ...plain("Page Number", { value: "1" }, "fieldLabel", field), ...inBands },
  pagestotal: {
    ...plain("Pages Total", { value: "99", fieldLabel: "/", labelWidth: 10 }, field),
    ...inBands,
  },
  numberfield: keyed(
    "Number",
    { fieldLabel: "Number", decimalPrecision: 0, minValue: 0 },
    "allowBlank format maxValue hideTrigger",
    field,
  ),
  datefield: keyed("Date", { fieldLabel: "Date" }, "allowBlank format minValue maxValue", field),
  timefield: keyed("Time", { fieldLabel: "Time" }, "allowBlank format increment minValue maxValue", field),
  combo: keyed("List", { fieldLabel: "List" }, list),
  multilinecombo: keyed("Multiline List", { fieldLabel: "Multiline List", multiline: true }, list),
  "vexo-treecombo": { ...keyed("Tree List", { fieldLabel: "Tree List" }, treeList), isTreeList: true },
  "vexo-multilinetreecombo": {
    ...keyed("Tree List", { fieldLabel: "Multiline Tree List", multiline: true }, treeList),
    isTreeList: true,
  },
  "vexo-tagfield": keyed(
    "Multi Select",
    { fieldLabel: "Multi Select", showAdvancedSearch: false },
    "list dataListT dataListV dataListF filterValue",
    choice,
    field,
  ),
  touchslider: keyed(
    "Slider",
    { fieldLabel: "Slider", width: 400, increment: 1, minValue: 0, maxValue: 10 },
    field,
  ),
  checkbox: {
    ...keyed("Checkbox", { boxLabel: "Checkbox" }, check),
    allowParents: [...containers, "checkboxgroup"],
  },
  radio: { ...keyed("Radio Button", { boxLabel: "Item" }, check), allowParents: ["radiogroup"] },
  checkboxgroup: branch("Check Group", { fieldLabel: "Checkbox Group" }, group),
  radiogroup: { ...keyed("Radio Group", { fieldLabel: "Radio Group" }, group), leaf: false, shallow: true },

  image: plain("Static Image", "file width", { height: 150 }, "printSizeFactor", border),
  photofield: keyed("Photo", "source disableAlbum longEdge printSizeFactor", media),
  canvas: keyed(
    "Canvas",
    { color: "#000000" },
    "file disableAlbum longEdge printSizeFactor tool notesVisibilityMode",
    media,
  ),
  video: keyed("Video", "disableAlbum duration", media),
  "vexo-qrcode": keyed("QR Code", "value source hidden hideEmpty hideOnPrint clearHiddenData color", {
    width: 100,
    height: 100,
    style_borderColor: "#707070",
    style_borderStyle: "solid",
    style_borderWidth: 1,
  }),

  flextable: keyed("Flex Table", chart, { rows: 2, cols: 2 }, "valWidth", border),
  matrixtable: keyed(
    "Matrix",
    chart,
    { labelHeader: "Items" },
    "blockOptions blockEmptyText rowEmptyText valWidth",
    border,
  ),
  measurementtable: keyed(
    "Measuring Chart",
    chart,
    "source singleTolerance absoluteValues outTolFactor blockSize blockSizeAdjust blockOptions blockDataListT",
    "blockEmptyText rowEmptyText blocksEditable blockSpecRegex posWidth specWidth valWidth mpList enableRowMove",
    border,
  ),
  chemicaltesttable: keyed(
    "Chemical Tests",
    chart,
    "summary blockForceSelection blockDefaultValue blockOptions blockDataListT",
    "mdlWidth parametersReadOnly limitPerValue",
    border,
  ),

  table: {
    ...keyed(
      "Table",
      { title: "Title", toolbar: true },
      "source readOnly width height maxWidth header_style hidden columnLines rows",
      "clipboard hideHeaders disableSelection group",
      border,
    ),
    leaf: false,
    childProperty: "columns",
  },
  countercol: {
    ...keyed(
      "Counter",
      { text: "#", width: 35, align: "right" },
      "saveValue fullPath startCount prefix suffix flex",
    ),
    ...inTable,
  },
  gridcolumn: { ...branch("Grouping", { text: "Group" }), ...inTable, childProperty: "columns" },
  gridcol: inputColumnOf("Text", "summaryType allowBlank editor_vtype editor_regex"),
  numbercol: inputColumnOf(
    "Number",
    "summaryType allowBlank format decimalPrecision minValue maxValue hideTrigger",
  ),
  datecol: inputColumnOf("Date", "allowBlank format editor_minValue editor_maxValue"),
  timecol: inputColumnOf("Time", "allowBlank format editor_increment editor_minValue editor_maxValue"),
  listcol: inputColumnOf(
    "List",
    "list allowBlank editor_dataListT editor_dataListV editor_dataListF editor_filterValue editor_filterUnique",
    "editor_regex editor_saveCustomFields editor_editable",
    { editor_forceSelection: true, editor_showAdvancedSearch: false },
  ),
  checkcol: { ...keyed("Checkbox", { text: "Yes/No" }, inputColumn), ...column },
  infocol: { ...keyed("Info", "text locked", { width: 40, hideOnPrint: true }), ...column },
  "vexo-formlinkcol": {
    ...plain("Link", "text locked", { width: 50, align: "center" }, link),
    ...column,
    ...byLinkType,
  },
  shortcutcol: {
    ...plain("Shortcut", { text: "Go", width: 50, align: "center" }, "icon locked", shortcut),
    ...column,
  },
  "vexo-attachmentcol": {
    ...keyed(
      "Attachment",
      { width: 50, align: "center" },
      "text allowBlank editor_passToChildren editor_passToPartners locked",
    ),
    ...column,
  },

  barcode: plain("Barcode", "destination delimiter resultFormat", action),
  location: plain("Location", "destination locationFormat", action),
  "vexo-formlink": { ...plain("Link", link, action), ...byLinkType },
  shortcut: plain("Shortcut", shortcut, action),
  addbutton: plain("Add", rowButton),
  movebutton: plain("Move", rowButton),
  removebutton: plain("Remove", rowButton),
  photobutton: plain("Photo", "multiple", { picker: true }, rowButton),
  attachmentbutton: keyed("Attachment", "allowBlank passToChildren passToPartners hideEmpty", action),
  mergeform: plain("New", "batchPluckKey", action),
  invitepartner: plain("Invite Partner", action),
  printlabel: plain("Print Label", "contentTpl pagesTotalKey", action),
};

/** Every type that the designer can place, by its name. */
export const componentCatalog: ReadonlyMap<string, ComponentType> = new Map(Object.entries(types));

/** Names of properties that are offered unset, parted by blanks; or properties with their defaults. */
type Offered = string | Configs;

/** Of two that name the same property, the earlier one holds. */
function offer(...parts: Offered[]): Configs {
  const configs: Record<string, unknown> = {};
  for (const part of parts) {
    // A name in a string gets null, which is unset. Names have to be parted by exactly one blank:
    // a second one, or one at either end, would add a property with an empty name.
    const entries =
      typeof part === "string" ? part.split(" ").map((name) => [name, null] as const) : Object.entries(part);
    // Tests for the name and not for a value, so an earlier null holds as well: offer("width", {
    // width: 40 }) leaves width unset, while offer({ width: 40 }, "width") gives 40.
    for (const [name, value] of entries) if (!(name in configs)) configs[name] = value;
  }
  // One object serves all components of a type as their defaults, so nothing may write to it; in a
  // module, trying to do so throws an error.
  return Object.freeze(configs);
}

/**
 * The base of the other helpers. `containers` has to be defined before the catalog is built, as it
 * is read on each call.
 */
function plain(text: string, ...offered: Offered[]): ComponentType {
  return { text, allowParents: containers, configs: offer(...offered), hasKey: false, leaf: true };
}

/**
 * Stays a leaf, as plain makes it. Types with both a key and children add `leaf: false` to the
 * result.
 */
function keyed(text: string, ...offered: Offered[]): ComponentType {
  return { ...plain(text, ...offered), hasKey: true };
}

/**
 * For what holds children but has no key. It sets no childProperty, so a stored page lists the
 * children under `items` unless the entry adds one, as gridcolumn does.
 */
function branch(text: string, ...offered: Offered[]): ComponentType {
  return { ...plain(text, ...offered), leaf: false };
}

/**
 * The text serves twice, as the name of the type and as the `text` of a new column. checkcol,
 * where the two differ, is put together without this helper. `column` is spread last to replace
 * the containers that plain sets.
 */
function inputColumnOf(text: string, ...offered: Offered[]): ComponentType {
  return { ...keyed(text, { text }, ...offered, inputColumn), ...column };
}
