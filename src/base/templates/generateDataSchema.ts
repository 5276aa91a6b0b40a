import { isBlank } from "../values/isEmpty";
import { controlType, type StoredValue } from "./controlTypes";
import type { CustomField, DataFieldProperties, KeyMapRow, ListBinding } from "./KeyMapRow";
import type { PageComponent } from "./PageComponent";

/** What the schema of a component depends on besides the component. */
export interface SchemaContext {
  /** The row that the template's schema has had for a key so far. Its list counts where `listsOf` knows none. */
  rowOf(key: string): KeyMapRow | undefined;
  /** The lists that are bound to a component. They follow it when it is moved or gets another key. */
  listsOf(itemId: string | undefined): readonly ListBinding[];
  /** The fields that the list of a component adds to its items. */
  customFieldsOf(itemId: string | undefined): readonly CustomField[];
}

/** The context of a template that is new and uses no lists of its own. */
export const emptyContext: SchemaContext = {
  rowOf: () => undefined,
  listsOf: () => [],
  customFieldsOf: () => [],
};

/** A component's place: its data key's beginning, and that of the name, null once a part has no name. */
interface Place {
  key: string;
  name: string | null;
}

/** The rows of a component and of everything below it. */
export function generateDataSchema(
  component: PageComponent,
  context: SchemaContext = emptyContext,
  keyPrefix = "",
  namePrefix: string | null = "",
): KeyMapRow[] {
  const rows: KeyMapRow[] = [];
  addRows(rows, component, context, { key: keyPrefix, name: namePrefix });
  return rows;
}

/** The values that a component stores under its key; nothing for one that stores a plain value. */
export function storedValuesOf(
  component: PageComponent,
  context: SchemaContext = emptyContext,
): readonly StoredValue[] | undefined {
  const { keyMapDefs } = controlType(component.xtype);
  if (typeof keyMapDefs !== "function") return keyMapDefs;
  return keyMapDefs(component, (item) => generateDataSchema(item, context));
}

function addRows(rows: KeyMapRow[], component: PageComponent, context: SchemaContext, place: Place): void {
  const definitions = storedValuesOf(component, context);
  if (definitions) {
    for (const definition of definitions) addDefinedRows(rows, component, definition, context, place);
  } else if (storesPlainValue(component)) {
    rows.push(plainRow(component, context, place));
  }
  if (!component.items) return;
  const below = placeBelow(component, place);
  for (const child of component.items) addRows(rows, child, context, below);
}

function storesPlainValue(component: PageComponent): boolean {
  if (!component.key || (component.items && !component.shallow)) return false;
  return component.xtype !== "counter" || component.saveValue === true;
}

function placeBelow(component: PageComponent, place: Place): Place {
  if (!component.key || component.shallow) return place;
  const named = component.keyName && place.name !== null;
  return {
    key: `${place.key}${component.key}.`,
    name: named ? `${place.name}${component.keyName}.` : null,
  };
}

function plainRow(component: PageComponent, context: SchemaContext, place: Place): KeyMapRow {
  const key = `${place.key}${component.key}`;
  return {
    key,
    name: nameOf(component, place),
    label: component.label,
    type: getDataTypeByConfig(component),
    ...formatOf(component),
    ...marksOf(component),
    listReference: bindingOf(key, component, context, true),
    properties: getDataFieldProperties(component),
  };
}

function addDefinedRows(
  rows: KeyMapRow[],
  component: PageComponent,
  definition: StoredValue,
  context: SchemaContext,
  place: Place,
): void {
  if (!component.key) return;
  const key = `${place.key}${component.key}${definition.key}`;
  const name = nameOf(component, place, definition.name);
  const own = marksOf(component);
  const row: KeyMapRow = {
    key,
    name,
    label: labelOf(component, definition),
    type: definition.type,
    indexed: !definition.noIndex && (Boolean(definition.indexed) || own.indexed),
    isProtectedData: Boolean(definition.isProtectedData) || own.isProtectedData,
    export: Boolean(definition.export) || own.export,
    // A column's binding follows the column's settings, which the table doesn't have.
    listReference: definition.isItem
      ? (definition.listReference ?? context.rowOf(key)?.listReference)
      : bindingOf(key, component, context, definition.listReferenceProperty),
    properties: getDataFieldProperties(component),
  };
  rows.push(row);
  if (!component.saveCustomFields || !definition.listReferenceProperty) return;

  const indexed = Boolean(definition.indexed) || own.indexed;
  for (const field of extraFieldsOf(component, context)) {
    rows.push({
      ...row,
      key: `${key}-${field.name}`,
      name: name === null ? null : `${name}-${field.name}`,
      label: row.label ? `${row.label} (${field.name})` : undefined,
      type: field.type,
      indexed,
      listReference: undefined,
    });
  }
}

function nameOf(component: PageComponent, place: Place, suffix: string | null = ""): string | null {
  if (place.name === null || !component.keyName || suffix === null) return null;
  return place.name + component.keyName + suffix;
}

function labelOf(component: PageComponent, definition: StoredValue): string | undefined {
  if (definition.label) return definition.label;
  if (!component.label || !definition.name || definition.key === "._") return component.label;
  const detail = definition.name.replaceAll("-", "").replaceAll(".", " ").trim();
  return `${component.label} (${detail})`;
}

function marksOf(component: PageComponent): Pick<KeyMapRow, "indexed" | "isProtectedData" | "export"> {
  return {
    indexed: Boolean(component.indexed),
    isProtectedData: Boolean(component.isProtectedData),
    export: Boolean(component.export),
  };
}

function bindingOf(
  key: string,
  component: PageComponent,
  context: SchemaContext,
  list: StoredValue["listReferenceProperty"],
): ListBinding | undefined {
  const bound = context.listsOf(component.itemId).find(({ property }) => (property || true) === list);
  const binding = bound ?? context.rowOf(key)?.listReference;
  return binding && { ...binding, saveCustomFields: Boolean(component.saveCustomFields) };
}

/** The custom fields of a component's list that don't supply its text, value or filter already. */
function extraFieldsOf(component: PageComponent, context: SchemaContext): CustomField[] {
  const { itemId, dataListT, dataListV, dataListF } = component;
  const used = [dataListT, dataListV, dataListF];
  return context.customFieldsOf(itemId).filter((field) => !used.includes(field.name));
}

function formatOf(component: PageComponent): Pick<KeyMapRow, "format"> {
  const { format } = component;
  return getDataTypeByConfig(component) === "date" && typeof format === "string" ? { format } : {};
}

/** What a field is filled with by itself, as far as it is set. */
export function getDataFieldProperties({ autofill, autofillPrefix }: PageComponent): DataFieldProperties {
  return { ...(!isBlank(autofill) && { autofill }), ...(!isBlank(autofillPrefix) && { autofillPrefix }) };
}

/** The data type of a component that stores one plain value. */
export function getDataTypeByConfig(component: PageComponent): string {
  if (component.xtype === "displayfield" && typeof component.dataType === "string" && component.dataType)
    return component.dataType;
  return controlType(component.xtype).dataType ?? "string";
}
