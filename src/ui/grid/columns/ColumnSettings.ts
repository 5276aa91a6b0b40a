import type { CSSProperties, ReactNode } from "react";
import type { Entity, FieldName } from "../../../base/records/Entity";
import type { BaseField } from "../../fields/BaseField";
import type { Icon } from "../../icons";
import type { EditorSettings } from "../editing/EditorSettings";
import type { FilterKind } from "../filters/FilterKind";
import type { filterKinds } from "../filters/filterKinds";
import type { GridModel } from "../GridModel";
import type { RecordRow } from "../rows/Row";
import type { SummaryType } from "../summaries/getSummary";
import type { Column } from "./Column";

export type Align = "left" | "center" | "right";

/** One cell, as the functions of its column get it. */
export interface Cell<R extends Entity = Entity> {
  readonly grid: GridModel<R>;
  readonly column: Column<R>;
  readonly row: RecordRow<R>;
  readonly record: R;
}

/**
 * A column, or a header over several, as plain data.
 * The functions are declared as methods, so that each may name the type of value that its column holds.
 */
export interface ColumnSettings<R extends Entity = Entity> {
  /** Known by this in saved states; the data field by default. */
  id?: string;
  /** The record's field that the column shows. */
  dataIndex?: FieldName<R>;
  /** Columns beneath this header. */
  columns?: readonly ColumnSettings<R>[];

  /** The header. A line break in a text gives it two lines. */
  text?: ReactNode;
  /** Second line of the header. */
  subtext?: ReactNode;
  /** Icon in the header. */
  glyph?: Icon;
  tooltip?: string;
  /** A tooltip that a question mark after the header points to. */
  help?: string;

  width?: number;
  minWidth?: number;
  maxWidth?: number;
  /** Where the columns don't fit, this one gives way down to this width before the grid scrolls. */
  leastWidth?: number;
  /** Never narrower than its numbers: one that is cut reads as another one. */
  fitsContent?: boolean;
  /** Share of the room that the other columns leave. */
  flex?: number;
  align?: Align;
  /** Stays in view while the others scroll: at the left, or at the right. */
  locked?: boolean | "right";
  hidden?: boolean;
  /** The user may hide it, or show it again. */
  hideable?: boolean;
  resizable?: boolean;
  /** Long texts take several lines, and the row grows with them. */
  cellWrap?: boolean;
  /** Draws the tree's lines and openers. */
  tree?: boolean;
  /** Gives a row of a flat list an opener. It opens nothing: a listener to "beforeexpand" shows the branch elsewhere. */
  hasBranch?(record: R): boolean;
  /** Its cells stand for their rows: they hold nothing that can be copied. */
  isRowHeader?: boolean;

  /** What the column shows, sorts, filters and sums up; the record's field by default. */
  value?(record: R): unknown;
  /** The value in words. */
  toText?(value: unknown, record?: R): string;
  /** What a cell shows, where it is more than text. */
  render?(value: unknown, record: R, cell: Cell<R>): ReactNode;
  /** Shown in grey in empty cells. */
  emptyCellText?: string;
  cellClass?(value: unknown, record: R): string | undefined;
  cellStyle?(value: unknown, record: R): CSSProperties | undefined;
  cellTip?(value: unknown, record: R): string | undefined;
  /** What the look of a cell tells, for those who are read to. */
  cellNote?(value: unknown, record: R): string | undefined;

  sortable?: boolean;
  /** What rows are sorted by, where it is not the value. */
  sortValue?(record: R): unknown;
  compare?(a: unknown, b: unknown): number;

  readOnly?: boolean;
  /** The field that edits its cells; a function chooses one for each row. */
  editor?: EditorSettings | ((record: R) => EditorSettings | undefined);
  /** What is picked from the editor's list completes the edit. */
  endsOnPick?: boolean;
  /** Makes the field ready for a cell, before it gets the value. */
  prepareEditor?(field: BaseField, record: R): void;
  /** Returns what is wrong with a value, or nothing. */
  validate?(value: unknown, record: R): string | undefined;
  /** What is right in a cell can follow from others in its row. */
  dependsOnRow?: boolean;
  /** The changes that a new value makes to the record; its field by default. */
  changes?(value: unknown, record: R): Record<string, unknown>;
  /** Holds numbers of so many decimals: those of a pasted block are written with the same decimal mark. */
  places?: number;
  /** Holds dates: those of a pasted block all begin with the month, or all with the day. */
  isDate?: boolean;
  /** Reads a pasted text; undefined when it is no value of this kind. */
  parse?(text: string, record: R): unknown;
  /** A press or the space key turns the value over, without an editor. */
  toggles?: boolean;

  filter?: keyof typeof filterKinds | FilterKind | false;
  /** The user can group the rows by it. */
  groupable?: boolean;
  summaryType?: SummaryType<R>;
  renderSummary?(summary: unknown): ReactNode;
  /** What a copy of the cell carries, where it is not the value. */
  copyValue?(record: R): unknown;
  /** Left out when cells are copied. */
  ignoreExport?: boolean;
}
