import { BaseField } from "../fields/BaseField";
import type { EditorSettings } from "../grid/editing/EditorSettings";
import type { PropertySettings } from "./PropertyGrid";

/** By the type of a property, for those that bring no editor of their own. */
const usual: Record<NonNullable<PropertySettings["type"]>, EditorSettings> = {
  string: { xtype: "textfield" },
  number: { xtype: "numberfield", decimalPrecision: 10 },
  date: { xtype: "datefield" },
  boolean: {
    xtype: "combo",
    editable: false,
    valueField: "v",
    items: [
      { t: "true", v: true },
      { t: "false", v: false },
      { t: "--- Default / None ---", v: null },
    ],
  },
};

const marked = new WeakMap<EditorSettings, EditorSettings>();

/** The editor of a property. It is the same object each time, so that the grid keeps the field that it made. */
export function editorOf({ editor, type }: PropertySettings, value: unknown): EditorSettings {
  if (!editor) return usual[type ?? typeOfValue(value)];
  if (editor instanceof BaseField) return editor;
  const known = marked.get(editor);
  if (known) return known;
  const made = { ...editor, isPropertyGridComponent: true };
  marked.set(editor, made);
  return made;
}

function typeOfValue(value: unknown): NonNullable<PropertySettings["type"]> {
  if (value instanceof Date) return "date";
  return typeof value === "number" || typeof value === "boolean" ? (typeof value as "number") : "string";
}
