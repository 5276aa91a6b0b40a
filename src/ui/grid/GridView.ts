export type ScrollAlign = "auto" | "start" | "center" | "end";

/** What a drawn grid offers to its model. */
export interface GridView {
  scrollToRow(index: number, align?: ScrollAlign): void;
  scrollToOffset(top: number): void;
  /** How far what scrolls the rows is scrolled, in pixels. */
  readonly scrollTop: number;
  readonly rowsPerPage: number;
  /** Takes the keyboard focus. */
  focus(): void;
}
