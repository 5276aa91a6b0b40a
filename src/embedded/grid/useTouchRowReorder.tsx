/*
 * Lets the rows of a grid be put in another order, by dragging a handle or by pressing the arrow
 * keys on it. The hook listens on the grid's root element; a press on a handle starts a `RowDrag`,
 * which follows the pointer, writes a provisional order into the grid model and passes the
 * tooltip's state back through `setDragged`. Letting go over the grid reports the order through
 * `onRowOrderChange`, while a drag that is given up just clears the provisional state. That state
 * is cleared after a drop as well, so the owner has to apply the reported ids.
 */
import { runInAction } from "mobx";
import { useEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { Glyph } from "../../ui/Glyph";
import { followPointer } from "../../ui/gestures/followPointer";
import { swallowClick } from "../../ui/gestures/swallowClick";
import { translate } from "../translations/useTranslate";
import type { DataColumn } from "./DataColumn";
import type { DataGridModel } from "./DataGridModel";

export interface RowReordering<Row> {
  /** What a row is called while it is dragged. */
  labelOf(row: Row): string;
  /** A row was let go within the grid: the ids of the shown rows, in their new order. */
  onRowOrderChange(ids: readonly string[]): void;
}

interface Dragged {
  title: string;
  left: number;
  top: number;
}

/** So far above and below the rows, a pointer scrolls them, by `scrollStep` pixels a frame. */
const SCROLL_ZONE = 50;
const SCROLL_STEP = 5;

/** The handles by which rows are dragged. On a handle, the arrow keys move its row. */
export function reorderColumn<Row>(): DataColumn<Row> {
  return {
    field: "reorder",
    width: 44,
    pinned: "left",
    render: () => (
      <button type="button" className="drag-handle" aria-label={translate("controls.reorder")}>
        <Glyph code="grip-vertical" />
      </button>
    ),
  };
}

/** Lets a finger, or a mouse, drag rows to other places. Returns what the tooltip shows meanwhile. */
export function useTouchRowReorder<Row>(
  root: HTMLElement | null,
  grid: DataGridModel<Row>,
  reordering: RowReordering<Row> | undefined,
): Dragged | undefined {
  const [dragged, setDragged] = useState<Dragged>();
  // The listeners read the callbacks through this ref, so an owner that passes a new object at
  // each render doesn't make the effect run again. A rerun would abort `listening`, and with it a
  // drag under way.
  const latest = useRef(reordering);
  latest.current = reordering;

  useEffect(() => {
    const listening = new AbortController();
    const { signal } = listening;
    const press = (event: PointerEvent) => {
      const id = idAtHandle(grid, event);
      const viewport = root?.querySelector(".vexo-grid");
      if (id === undefined || !viewport || !latest.current || event.button !== 0) return;
      new RowDrag(grid, id, viewport, latest.current, setDragged).follow(event, signal);
    };
    const key = (event: KeyboardEvent) => {
      const id = idAtHandle(grid, event);
      const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
      if (id === undefined || !step) return;
      event.preventDefault();
      // With the order a, b, c, ArrowDown on b asks for index 2: a and c remain, and b goes behind
      // them. At either end the order comes out unchanged, but is still reported.
      latest.current?.onRowOrderChange(movedTo(grid.order, id, grid.order.indexOf(id) + step));
    };
    root?.addEventListener("pointerdown", press, { signal });
    root?.addEventListener("keydown", key, { signal });
    return () => listening.abort();
  }, [root, grid]);

  return dragged;
}

export function ReorderTooltip({ title, left, top }: Dragged) {
  return createPortal(
    <div className="reorder-tooltip" style={{ left, top }}>
      <Glyph code="grip-vertical" />
      {title}
    </div>,
    document.body,
  );
}

class RowDrag<Row> {
  readonly #ended = new AbortController();
  #pointer: PointerEvent | undefined;

  constructor(
    private readonly grid: DataGridModel<Row>,
    private readonly id: string,
    private readonly viewport: Element,
    private readonly reordering: RowReordering<Row>,
    private readonly show: (dragged?: Dragged) => void,
  ) {}

  follow(press: PointerEvent, undrawn: AbortSignal): void {
    const stop = followPointer(press, {
      move: (event) => this.#move(event),
      drop: () => this.#drop(),
      giveUp: () => this.#end(),
    });
    const leave = () => {
      stop();
      this.#end();
    };
    // Unmounting, or a change of root or grid, ends the drag too. The listener itself goes with
    // `#ended`, so finished drags don't pile up on the hook's signal.
    undrawn.addEventListener("abort", leave, { signal: this.#ended.signal });
    this.#scroll();
  }

  #move(pointer: PointerEvent): void {
    const row = this.grid.byId.get(this.id);
    this.#pointer = pointer;
    this.show({
      title: row ? this.reordering.labelOf(row) : "",
      left: pointer.clientX,
      top: pointer.clientY,
    });
    const rows = this.viewport.querySelector(".grid-canvas");
    if (!this.#isInside || !rows) return;
    // The canvas is measured anew at each move, since scrolling shifts it. With its top at 100 and
    // rows 40 high, a pointer at 190 gives floor(90 / 40) = 2. Above the first row the index is
    // negative, and `movedTo` raises it to 0.
    const index = Math.floor(
      (pointer.clientY - rows.getBoundingClientRect().top) / this.grid.shared.rowHeight,
    );
    runInAction(() => {
      this.grid.draggedOrder = movedTo(this.grid.order, this.id, index);
      this.grid.draggedId = this.id;
    });
  }

  #scroll(): void {
    if (this.#ended.signal.aborted) return;
    const { top: headTop, bottom } = this.viewport.getBoundingClientRect();
    const top = headTop + (this.viewport.querySelector(".grid-head")?.clientHeight ?? 0);
    // Before the first move, y equals top and meets neither condition below. With the bottom at
    // 600, a pointer at 630 scrolls down, and one at 651 no longer does.
    const y = this.#pointer?.clientY ?? top;
    if (y > bottom && y <= bottom + SCROLL_ZONE) this.viewport.scrollTop += SCROLL_STEP;
    if (y < top && y >= top - SCROLL_ZONE) this.viewport.scrollTop -= SCROLL_STEP;
    requestAnimationFrame(() => this.#scroll());
  }

  #drop(): void {
    // Read before `#end` takes the dragged order out of the model.
    const { order } = this.grid;
    const isInside = this.#isInside;
    if (this.#pointer) swallowClick();
    this.#end();
    if (isInside) this.reordering.onRowOrderChange(order);
  }

  #end(): void {
    this.#ended.abort();
    this.show();
    runInAction(() => {
      this.grid.draggedOrder = this.grid.draggedId = undefined;
    });
  }

  /** Over the header, too: whoever drags a row above the first one ends there. */
  get #isInside(): boolean {
    const { left, right, top, bottom } = this.viewport.getBoundingClientRect();
    // Without a move the coordinates are NaN and every comparison is false, so merely pressing and
    // releasing a handle reports no order.
    const { clientX = Number.NaN, clientY = Number.NaN } = this.#pointer ?? {};
    return clientX >= left && clientX <= right && clientY >= top && clientY <= bottom;
  }
}

function idAtHandle<Row>(grid: DataGridModel<Row>, { target }: Event): string | undefined {
  return (target as Element).closest(".drag-handle") ? grid.idAt(target as Element) : undefined;
}

function movedTo(order: readonly string[], id: string, index: number): string[] {
  // Taking the id out first keeps the row from appearing twice. An index past the end appends it.
  const others = order.filter((other) => other !== id);
  others.splice(Math.max(0, index), 0, id);
  return others;
}
