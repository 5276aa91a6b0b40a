import type { Entity } from "../../base/records/Entity";
import type { Hit } from "../../ui/grid/GridEvents";
import type { GridModel } from "../../ui/grid/GridModel";

/** A press that is held this long, in milliseconds, opens nothing: it is free for selecting text. */
const HELD = 500;

export const MENU_COLUMN = "menu";

interface Answers<R> {
  open(record: R): unknown;
  highlight(record: R | undefined): void;
  /** A pill or an icon was clicked. */
  clickPart(record: R, part: string, target: HTMLElement): unknown;
}

/** What presses on the rows of a document list mean, by mouse, finger, pen or key. */
export class RowPresses<R extends Entity> {
  /** When the press began that may still open its document. A busy page hears of its events later than they happen. */
  #pressedAt: number | undefined;

  constructor(
    readonly grid: GridModel<R>,
    readonly answers: Answers<R>,
  ) {
    grid.events.on("press", (hit) => this.#onPress(hit));
    grid.events.on("click", (hit) => this.#onClick(hit));
    grid.events.on("contextmenu", (hit) => this.#onRightClick(hit));
    grid.events.on("key", (event) => this.#onKey(event));
  }

  #onPress({ record, column, part, event }: Hit<R>): void {
    if (event.button !== 0) return;
    const isOnMenu = column?.id === MENU_COLUMN;
    this.#pressedAt = column && !part && !isOnMenu ? event.timeStamp : undefined;
    this.answers.highlight(part === "check" ? undefined : record);
    // Wherever the press ends, also in scrolling. A menu that opens highlights its row by itself.
    const pressed = new AbortController();
    const release = () => {
      pressed.abort();
      this.answers.highlight(undefined);
    };
    for (const end of ["pointerup", "pointercancel"])
      addEventListener(end, release, { signal: pressed.signal });
  }

  #onClick({ record, part, target, event }: Hit<R>): boolean {
    const isQuick = this.#pressedAt !== undefined && event.timeStamp - this.#pressedAt < HELD;
    this.#pressedAt = undefined;
    if (!record || part === "check" || part === "opener") return true; // the grid's own
    if (part) void this.answers.clickPart(record, part, target as HTMLElement);
    else if (isQuick) void this.answers.open(record);
    return !part;
  }

  #onRightClick({ record, event }: Hit<R>): void {
    event.preventDefault();
    this.answers.highlight(record);
  }

  #onKey({ key }: KeyboardEvent): boolean {
    const { record, column } = this.grid.focus;
    if (key !== "Enter" || !record || column?.id === MENU_COLUMN) return true;
    void this.answers.open(record);
    return false;
  }
}
