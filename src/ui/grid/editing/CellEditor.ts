import type { ReactNode } from "react";
import type { Entity } from "../../../base/records/Entity";
import type { Cell } from "../columns/ColumnSettings";

/** What edits the cells of a column. There is one for each column, usable undrawn: set to a cell, read, write. */
export interface CellEditor {
  /** The value as the editor gives it, with all that was typed so far. */
  getValue(): unknown;
  setValue(value: unknown): void;
  draw(): ReactNode;
  /** Long texts: Enter starts a new line, and pasted lines stay in the editor. */
  readonly isTextArea?: boolean;
  /** What is wrong with what was typed; the edit goes on until it is mended or cancelled. */
  readonly error?: string;
}

/** Makes a column's editor, or prepares it for a cell. */
export type CellEditorSettings<R extends Entity> = (cell: Cell<R>, last?: CellEditor) => CellEditor;
