import type { ComponentTypes, Settings, SettingsOf } from "../../Component";
import type { BaseField } from "../../fields/BaseField";

/** A field by its type and its settings. */
export type DescribedEditor = {
  [Type in keyof ComponentTypes]: SettingsOf<Type> & { xtype: Type };
}[keyof ComponentTypes];

/** The field that edits a column's cells: its type and its settings, or one that is made already. */
export type EditorSettings = BaseField | DescribedEditor;

/** An editor whose settings the compiler can't know, because a template stores them. */
export function storedEditor(settings: Readonly<Settings> & { xtype: string }): EditorSettings {
  return settings as DescribedEditor;
}
