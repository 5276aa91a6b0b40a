import { type MouseEvent, type PointerEvent, type RefObject, useEffect } from "react";
import type { Entity } from "../../../base/records/Entity";
import { isMobile } from "../../fields/device";
import { followPointer } from "../../gestures/followPointer";
import { watchPress } from "../../gestures/watchPress";
import type { Hit } from "../GridEvents";
import type { GridModel } from "../GridModel";
import { pressCell } from "./handleKey";
import { isAllSelected } from "./useClipboard";

type PointerEventName = "press" | "click" | "doubleclick" | "contextmenu";

/** Listeners for a grid's element. One set serves all rows and cells. */
export function handlePointer<R extends Entity>(grid: GridModel<R>) {
  const on =
    (name: PointerEventName, act?: (grid: GridModel<R>, hit: Hit<R>) => void) =>
    ({ nativeEvent }: MouseEvent | PointerEvent) => {
      const hit = !isForText(grid, nativeEvent) && hitOf(grid, nativeEvent);
      if (hit && grid.events.fire(name, hit)) act?.(grid, hit);
    };
  return {
    onPointerDown: on("press", press),
    onPointerMove: ({ nativeEvent, buttons }: PointerEvent) => {
      const isDrag = buttons === 1 && nativeEvent.pointerType === "mouse";
      const hit = isDrag && hitOf(grid, nativeEvent);
      if (hit) grid.selection.drag?.(hit);
    },
    onClick: (event: MouseEvent) => {
      on("click", click)(event);
      // A tap into an open editor must not act on what the form around it does with taps.
      if (isMobile && grid.editing.edit) event.stopPropagation();
    },
    onDoubleClick: on("doubleclick", doubleClick),
    onContextMenu: (event: MouseEvent) => {
      // Some phones send this for a long press, too, which `useLongPress` has reported by then.
      if ("pointerType" in event.nativeEvent && event.nativeEvent.pointerType === "touch")
        event.preventDefault();
      else if (isByKey(event)) openFocusedMenu(event);
      else on("contextmenu")(event);
    },
  };
}

/** Emits "longpress" for a finger that stays on a row, then "contextmenu", as a right click does. */
export function useLongPress<R extends Entity>(
  grid: GridModel<R>,
  root: RefObject<HTMLElement | null>,
): void {
  useEffect(() => {
    if (!root.current) return;
    return watchPress(root.current, {
      longPress: (event) => {
        const hit = event.pointerType === "mouse" ? undefined : hitOf(grid, event);
        if (!hit || !(grid.events.hasListeners("longpress") || grid.events.hasListeners("contextmenu")))
          return false;
        if (grid.events.fire("longpress", hit)) grid.events.fire("contextmenu", hit);
      },
    });
  }, [grid, root]);
}

/** The key for menus means what has the focus: the grid as a whole. (On a Mac, Control makes a right click.) */
function isByKey({ target, currentTarget, button, ctrlKey }: MouseEvent): boolean {
  return target === currentTarget && button !== 2 && !ctrlKey;
}

function openFocusedMenu(event: MouseEvent): void {
  const cell = event.currentTarget.querySelector(".grid-cell.focused");
  if (cell && !pressCell(cell, "contextmenu")) event.preventDefault();
}

/** In an open editor, pointers place the cursor and select text. From a value that is still whole, they drag over cells. */
function isForText<R extends Entity>({ editing }: GridModel<R>, { target, type }: Event): boolean {
  if (!(target as Element).closest(".grid-editor")) return false;
  const input = editing.edit?.field.inputElement;
  const isWhole = editing.edit?.stage !== "opened" && input !== undefined && isAllSelected(input);
  return !(isWhole && type === "pointerdown");
}

function press<R extends Entity>(grid: GridModel<R>, hit: Hit<R>): void {
  if (!hit.record || hit.event.button !== 0) return;
  if (grid.selection.selectsCells) {
    // A text that is selected elsewhere would be copied in place of the cells. A mere caret stays: taking it from a field that
    // is scrolled away brings that back into view, and the click would hit another row.
    const selected = getSelection();
    if (!selected?.isCollapsed) selected?.removeAllRanges();
  }
  // What is typed next goes there, also where the mouse has moved on before the click. A finger may be scrolling.
  const isTouch = (hit.event as globalThis.PointerEvent).pointerType === "touch";
  if (!isTouch && !hit.event.shiftKey) grid.focus.set({ row: hit.record, column: hit.column });
  const { selection } = grid;
  selection.press?.(hit);
  if (!selection.release) return;
  const editor = hit.target.closest(".grid-editor");
  followPointer(hit.event as globalThis.PointerEvent, {
    // The rows tell what it meets. A text would get the keys that are meant for them, and a list lies over them.
    move: ({ target }) => {
      if (!editor || editor.contains(target as Node)) return;
      grid.view?.focus();
      grid.editing.edit?.field.leave();
    },
    drop: () => selection.release?.(false),
    giveUp: () => selection.release?.(true),
  });
}

function click<R extends Entity>(grid: GridModel<R>, hit: Hit<R>): void {
  const { row, column, part } = hit;
  if (row.kind === "group") grid.rows.toggleGroup(row);
  if (row.kind !== "record") return;
  if (part === "opener") {
    grid.toggle(row);
    return;
  }
  if (part === "body") {
    grid.toggleBody(row.record);
    return;
  }
  // A range that is extended is typed into from where it began.
  const isExtended = hit.event.shiftKey && grid.selection.selectsCells && grid.focus.record;
  if (!isExtended) grid.focus.set({ row: row.record, column });
  grid.editing.stopHere();
  if (column?.settings.toggles && part === "toggle") {
    grid.selection.selectCell?.(row.record, column);
    grid.editing.change(row.record, column, !column.value(row.record), "check");
    return;
  }
  grid.selection.click?.(hit);
  // The browser has selected the text between the rows, too.
  if (hit.event.shiftKey && grid.selection.records.length > 1) getSelection()?.removeAllRanges();
  // Such a click selects more than one cell or row, and an editor means only its own.
  const isForMore = hit.event.shiftKey || hit.event.ctrlKey || hit.event.metaKey;
  if (
    column &&
    !isForMore &&
    grid.settings.clicksToEdit !== 2 &&
    grid.editing.start(row.record, column, "pressed")
  )
    grid.editing.edit?.field.takeProposal();
}

function doubleClick<R extends Entity>(grid: GridModel<R>, { record, column }: Hit<R>): void {
  if (record && column && grid.settings.clicksToEdit === 2) grid.editing.start(record, column, "pressed");
}

/** What a pointer event met; nothing beside the rows. */
function hitOf<R extends Entity>(grid: GridModel<R>, event: globalThis.MouseEvent): Hit<R> | undefined {
  const target = event.target as Element;
  const row = grid.rows.all[grid.rows.indexOf(dataOf(target, "key") ?? "")];
  if (!row) return undefined;
  const id = dataOf(target, "column");
  return {
    row,
    record: row.kind === "record" ? row.record : undefined,
    column: grid.columns.shown.find((column) => column.id === id),
    part: dataOf(target, "part"),
    target,
    event,
  };
}

function dataOf(target: Element, name: string): string | undefined {
  return target.closest<HTMLElement>(`[data-${name}]`)?.dataset[name];
}
