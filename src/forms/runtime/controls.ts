import type { MergeResult } from "../../data/documents/mergeForms";
import type { Component } from "../../ui/Component";
import type { AnyController } from "../../ui/screens";
import type { RowButton } from "../controls/rows/DynamicPanel";
import type { FollowUpAction } from "../formEvents";

/** A repeatable panel or page set: its children are its rows. */
export interface RepeatableControl extends Component {
  readonly isDynamic: true;
  /** Adds a row, at the end when no position is given. */
  addChild(position?: number): Component | undefined;
  removeChild(child: Component | number): void;
  moveChild(child: Component | number, offset: number): readonly Component[] | undefined;
}

/**
 * A table: its rows are records, its cells have no components of their own. It begins with the rows that its
 * setting `startRows` holds; one that shows another one's rows has `isRepeated`.
 */
export interface TableControl extends Component {
  readonly hasSchema: true;
  /** How many rows it has, filtered ones included. */
  readonly rowCount: number;
  /** Its columns without the groups that they stand in. */
  readonly leafColumns: readonly TableColumn[];
  /** The position of a row's record among all rows. */
  indexOf(record: unknown): number;
  columnOf(dataIndex: string): TableColumn | undefined;
  getCellValue(cellKey: string): unknown;
  setCellValue(cellKey: string, value: unknown): void;
  /** Scrolls a row into view. */
  revealRow(position: number): void;
  /** Shows the first cell that the last check objected to. False when there is none. */
  revealFault(): boolean;
  getFieldEditorByKey(cellKey: string): Component | undefined;
  /** What a column adds up to over all its rows, filtered ones included. */
  getSummary(column: TableColumn): unknown;
  /** Adds empty rows; filters stay as they are. */
  insertRows(position: number, count?: number): void;
  deleteRows(position: number, count?: number): void;
}

export interface TableColumn extends Component {
  readonly dataIndex: string;
  /** "sum" and the like, when the column has a summary. */
  readonly summaryType?: string;
  /** The field that edits its cells. */
  readonly field: Component | undefined;
  /** What its cell in a row's record holds. */
  read(record: unknown): unknown;
}

/** A measurement table or one of its kinds. */
export interface MeasurementControl extends Component {
  readonly isMeasurementTable: true;
  /** What is measured in each row, in order. */
  getBlocks(): readonly string[];
  /** What a block shares its nominal measures under, when not under its own name. */
  specNameOf?(block: string): string;
  getValue(): unknown;
  indexOf(record: unknown): number;
  /** Reports its settings again, as changes of sub-keys. */
  saveMetaData?(): void;
}

/** A field that holds several values, each a row of its own in the document. */
export interface TagControl extends Component {
  getValue(): readonly TagRow[];
}

/** The value, its shown text and whatever else belongs to it. */
export interface TagRow {
  _: unknown;
  "_-display"?: unknown;
  [property: string]: unknown;
}

/** Whatever shows a value that is given to it. */
export interface ValueControl extends Component {
  setValue(value: unknown): void;
  getValue(): unknown;
}

/** Whatever shows a file. */
export interface FileControl extends Component {
  /**
   * Shows a file; `isNew` says that it was made just now, by this very component: a new video gets its thumbnail.
   */
  setSrc(address: string | null, property?: string, isNew?: boolean): void;
  setLoadingFailed(property: string): void;
  /** A picture is still on its way to its element. */
  readonly isLoading: boolean;
}

/** A photo, drawing or video that the user can make in the form. */
export interface MediaControl extends FileControl {
  /** Whether its picture is there; the size is the picture's own. */
  readonly loaded: boolean;
  readonly naturalWidth: number;
  readonly naturalHeight: number;
  /** Its pictures were turned a quarter to the left: what is pinned to them goes along. */
  turnNotes?(): void;
}

/** A photo with a layer to draw on, and notes pinned to it. */
export interface DrawingControl extends MediaControl {
  /** The properties whose files aren't on this device. */
  readonly missing: readonly string[];
  clearSrc(property: "src" | "canvasSrc"): void;
  getNotes(): readonly DrawingNote[];
}

export interface DrawingNote {
  title: number;
  value: string;
  x: number;
  y: number;
  h: number;
  w: number;
}

/** A table that can take its rows from another one. */
export interface CopyingControl extends Component {
  repeatFromValue(source: unknown): void;
}

/** Whatever holds rows that buttons elsewhere on the page can add, move or remove. */
export interface ButtonTarget extends Component {
  registerButton(button: RowButton): void;
}

/** Whether a component has nothing to object to. Checking it shows what is wrong. */
export function isValid(component: Component): boolean {
  return !("validate" in component) || (component.validate as () => boolean)();
}

export function isRepeatable(component: Component | undefined): component is RepeatableControl {
  return component !== undefined && "isDynamic" in component && component.isDynamic === true;
}

export function isTable(component: Component | undefined): component is TableControl {
  return component !== undefined && "getCellValue" in component;
}

export function takesValue(component: Component | undefined): component is ValueControl {
  return component !== undefined && "setValue" in component;
}

export function showsFile(component: Component | undefined): component is FileControl {
  return component !== undefined && "setSrc" in component;
}

export function copiesTable(component: Component | undefined): component is CopyingControl {
  return component !== undefined && "repeatFromValue" in component;
}

export function takesButtons(component: Component | undefined): component is ButtonTarget {
  return component !== undefined && "registerButton" in component;
}

/** A page of a form. */
export interface PageControl extends Component {
  /** Left out of navigation and checks. */
  skip: boolean;
  /** Its components with data: those to check, and those that nobody sees. */
  getRelevantComponentsByState(): { validate: Component[]; hidden: Component[] };
}

/** The screen around the pages, as the form controller uses it. */
export interface FormPanelControl {
  /** Shows a page, or the next one that isn't skipped. */
  setCard(page: Component | number): Component | undefined;
  /** Brings a component of the page in view before the user's eyes. */
  highlightComponent(component: Component): void;
  exit(followUps?: FollowUpAction[]): Promise<void>;
  /** Goes on with a document that was made from this one. */
  openMerged(result: MergeResult): void;
  /** Opens a window above the panel. */
  open: AnyController["open"];
  /** Masks the panel while work goes on. */
  underMask: AnyController["underMask"];
  /** Serves the designer. */
  readonly design?: { onDesignResize(component: Component, width: number, height: number): void };
}
