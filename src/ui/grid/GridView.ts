export type ScrollAlign = "auto" | "start" | "center" | "end";

/** What a drawn grid offers to its model. */
export interface GridView {
  scrollToRow(index: number, align?: ScrollAlign): void;
  /** How far the rows are scrolled, in pixels. */
  scrollTop: number;
  readonly rowsPerPage: number;
  /** Takes the keyboard focus. */
  focus(): void;
}
