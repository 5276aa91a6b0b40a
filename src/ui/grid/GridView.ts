export type ScrollAlign = "auto" | "start" | "center" | "end";

/** A scroll position that holds whatever the rows above measure: a row, and the pixels of it that are out of view. */
export interface RowPlace {
  index: number;
  above: number;
}

/** What a drawn grid offers to its model. */
export interface GridView {
  scrollToRow(index: number, align?: ScrollAlign, animated?: boolean): void;
  /** Takes a place among the columns that are shown. */
  scrollToColumn(place: number): void;
  scrollToOffset(top: number): void;
  /** How far what scrolls the rows is scrolled, in pixels. */
  readonly scrollTop: number;
  readonly place: RowPlace;
  readonly rowsPerPage: number;
  /** Takes the keyboard focus. */
  focus(): void;
  /** The grid itself has the focus, and not something in it. */
  readonly hasFocus: boolean;
}
