import type { Settings } from "../../Component";
import type { BaseField } from "../../fields/BaseField";

/** The field that edits a column's cells: its type and its settings, or one that is made already. */
export type EditorSettings = BaseField | (Readonly<Settings> & { xtype: string });
