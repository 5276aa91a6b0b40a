import type { KeyMapRow } from "../../base/templates/KeyMapRow";
import type { PageComponent } from "../../base/templates/PageComponent";
import type { Settings } from "../../ui/Component";

/** How a value grid differs from the template's own pages. */
export interface ValueGridSwitches {
  /** Texts and numbers in rows of a table or panel take several values. */
  dynamicFieldAsTagField?: boolean;
  filterUniqueListItems?: boolean;
  /** Lists take several values. */
  listTypeWidgetAsMulti?: boolean;
  /** Anything can be typed, also what a list doesn't offer. */
  ignoreFieldValidation?: boolean;
  showKeyInDisplayName?: boolean;
  /** A date or time gets two rows: from and to. */
  rangeInputForDateTimeField?: boolean;
}

type EditorSettings = Settings & { xtype: string };

const treeTypes = ["vexo-treecombo", "vexo-multilinetreecombo", "vexo-treetagfield"];
const listTypes = ["combo", "multilinecombo", "vexo-tagfield", "listcol", ...treeTypes];

const editorTypes: Readonly<Record<string, string>> = {
  date: "datefield",
  time: "timefield",
  boolean: "checkbox",
  number: "numberfield",
};

/** What an editor takes over from the component on the page. "readOnly" is not among it: every row can be edited. */
const copiedSettings = [
  "itemId",
  "dataType",
  "allowParentSelection",
  "filterValue",
  "filterUnique",
  "list",
  "dataListT",
  "dataListV",
  "dataListF",
  "saveCustomFields",
  "showAdvancedSearch",
  "isLookup",
  "emptyText",
  "source",
  "destination",
  "format",
  "minValue",
  "maxValue",
  "decimalPrecision",
  "forceSelection",
  "editable",
  "vtype",
  "regex",
];

const takingAnything: Settings = {
  forceSelection: false,
  editable: true,
  vtype: undefined,
  regex: undefined,
  minValue: undefined,
  maxValue: undefined,
};

/** The type and settings of the editor for one of a template's fields. */
export function editorSettings(
  field: KeyMapRow,
  component: PageComponent,
  switches: ValueGridSwitches,
): EditorSettings {
  const settings: Settings = { ...settingsOf(component), key: field.key, width: "100%" };
  if (switches.ignoreFieldValidation) Object.assign(settings, takingAnything);
  if (settings.editable) settings.emptyText = undefined;

  const isList = listTypes.includes(component.xtype);
  const isTags =
    switches.dynamicFieldAsTagField && isInRows(field) && ["string", "number"].includes(field.type);
  if (!isList && !isTags)
    return { decimalPrecision: 10, ...settings, xtype: editorTypes[field.type] ?? "textfield" };
  return {
    ...settings,
    xtype: listType(component.xtype, isTags || switches.listTypeWidgetAsMulti),
    // A field with several values adds the row and "._" itself.
    key: field.key.replace(/\._$/, ""),
    hideTrigger: !isList,
    openOnFocus: isList && !settings.isLookup,
    filterUniqueItems: switches.filterUniqueListItems,
  };
}

/** A table's column holds the settings of its editor apart, or with a prefix. */
function settingsOf(component: PageComponent): Settings {
  const entries = copiedSettings.map((name) => [
    name,
    component.editor?.[name] ?? component[`editor_${name}`] ?? component[name],
  ]);
  return Object.fromEntries(entries.filter(([, value]) => value !== undefined && value !== null));
}

function isInRows({ key }: KeyMapRow): boolean {
  return key.replace("._", "").includes(".");
}

function listType(xtype: string, takesSeveral = false): string {
  if (takesSeveral) return treeTypes.includes(xtype) ? "vexo-treetagfield" : "vexo-tagfield";
  return xtype === "listcol" ? "combo" : xtype;
}
