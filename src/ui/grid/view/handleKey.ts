import type { Entity } from "../../../base/records/Entity";
import type { GridModel } from "../GridModel";

const CONTROLS = "button:enabled, a[href], input:enabled";

/** What a key does while the grid itself has the focus, and not something that a cell holds. */
export function handleKey<R extends Entity>(grid: GridModel<R>, event: KeyboardEvent): void {
  if (!grid.events.fire("key", event)) return;
  const isTaken =
    opensMenu(grid, event) ||
    opensOrCloses(grid, event) ||
    moves(grid, event) ||
    changes(grid, event) ||
    (grid.selection.key?.(event) ?? false) ||
    (erases(grid, event) && grid.clipboard.eraseRange()) ||
    (event.key === "Enter" && enterCell(event.target as Element)) ||
    (event.key === "Tab" && grid.editing.startNext(event.shiftKey ? -1 : 1));
  if (isTaken) event.preventDefault();
  else if (event.key === "Escape") grid.editing.forgetStop();
  else typeOver(grid, event);
}

function erases<R extends Entity>({ settings }: GridModel<R>, { key }: KeyboardEvent): boolean {
  return Boolean(settings.isFilledIn) && (key === "Delete" || key === "Backspace");
}

/** What is typed takes the place of what the chosen cell holds. Its editor has the focus in time to get the key itself. */
function typeOver<R extends Entity>(grid: GridModel<R>, event: KeyboardEvent): void {
  const { key, ctrlKey, altKey, metaKey } = event;
  const { focus, editing, settings } = grid;
  const isCommand = metaKey || ctrlKey !== altKey || choosesRow(event); // AltGr is both
  const isTyped = key.length === 1 || key === "Backspace" || key === "Delete";
  if (!isTyped || isCommand || !settings.isFilledIn) return;
  if (key.length === 1) grid.beginRow();
  if (focus.record && focus.column) editing.start(focus.record, focus.column);
}

/** Spreadsheets choose a row by it. As a text, it would take the place of a value, and not be seen. */
export function choosesRow({ key, shiftKey }: { key: string; shiftKey: boolean }): boolean {
  return key === " " && shiftKey;
}

/** What a key does while something in a cell has the focus: the arrows go on to the next, Escape back to the grid. */
export function handleCellKey<R extends Entity>(grid: GridModel<R>, event: KeyboardEvent): void {
  const focused = event.target as HTMLElement;
  const cell = focused.closest(".grid-cell:not(.edited)");
  const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
  if (!cell || event.defaultPrevented || !(step || event.key === "Escape")) return;
  const all = [...cell.querySelectorAll<HTMLElement>(CONTROLS)];
  if (step) all[all.indexOf(focused) + step]?.focus();
  else grid.view?.focus();
  event.preventDefault();
}

function opensMenu<R extends Entity>(grid: GridModel<R>, { altKey, key }: KeyboardEvent): boolean {
  if (!altKey || key !== "ArrowDown" || !grid.focus.column) return false;
  grid.openedHeader = grid.focus.column;
  return true;
}

/** On the opener of a tree's branch, the arrows to the sides open and close it first. */
function opensOrCloses<R extends Entity>(grid: GridModel<R>, { key }: KeyboardEvent): boolean {
  const { row, column } = grid.focus;
  if (row?.kind === "group" && (key === "Enter" || key === " ")) {
    grid.rows.toggleGroup(row);
    return true;
  }
  if (row?.kind !== "record" || !column?.settings.tree) return false;
  if (row.isLeaf && !column.settings.hasBranch?.(row.record)) return false;
  if (key !== (row.isOpen ? "ArrowLeft" : "ArrowRight")) return false;
  grid.toggle(row);
  return true;
}

/** Goes to another cell, if the key leads to one. */
export function moves<R extends Entity>(grid: GridModel<R>, event: KeyboardEvent): boolean {
  const step = stepOf(grid, event);
  if (!step) return false;
  if (event.shiftKey && grid.selection.extend?.(...step)) return true;
  if (!grid.focus.move(...step)) {
    goOn(grid, step);
    return true;
  }
  grid.editing.stopHere();
  grid.selection.move?.(event);
  const { row, column } = grid.focus;
  if (row) grid.view?.scrollToRow(grid.rows.indexOf(row.key));
  if (column && step[1]) grid.view?.scrollToColumn(grid.columns.places.get(column) ?? 0);
  return true;
}

/** From the last row of a grid to the next one of its surface, in the same place from the left. */
function goOn<R extends Entity>(grid: GridModel<R>, [rows]: readonly [number, number]): void {
  const next = rows && grid.surface?.neighborOf(grid, rows > 0 ? 1 : -1);
  if (!next || !grid.focus.column) return;
  next.focus.set({ row: rows > 0 ? 0 : -1, column: grid.columns.places.get(grid.focus.column) });
  next.view?.focus();
}

function stepOf<R extends Entity>(
  { rows, columns, view }: GridModel<R>,
  { key, ctrlKey, metaKey }: KeyboardEvent,
): [rows: number, columns: number] | undefined {
  const page = view?.rowsPerPage ?? 1;
  const toEnd: [number, number] = ctrlKey || metaKey ? [rows.all.length, 0] : [0, columns.shown.length];
  const steps: Record<string, [number, number]> = {
    ArrowDown: [1, 0],
    ArrowUp: [-1, 0],
    ArrowRight: [0, 1],
    ArrowLeft: [0, -1],
    PageDown: [page, 0],
    PageUp: [-page, 0],
    End: toEnd,
    Home: [-toEnd[0], -toEnd[1]],
  };
  return steps[key];
}

/** Turns a box over, or opens the editor. */
function changes<R extends Entity>({ focus, editing }: GridModel<R>, { key }: KeyboardEvent): boolean {
  const { record, column } = focus;
  if (!record || !column) return false;
  if (column.settings.toggles && (key === " " || key === "Enter")) {
    editing.change(record, column, !column.value(record), "check");
    return true;
  }
  if (key !== "Enter" && key !== "F2") return false;
  return editing.start(record, column, key === "F2" ? "opened" : "pressed");
}

/** Opens what hangs on the focused row, goes to the cell's first button, or else does what a click there does. */
function enterCell(grid: Element): boolean {
  const cell = grid.querySelector(".grid-cell.focused");
  if (!cell) return false;
  const opener = cell.querySelector<HTMLElement>("[data-part=opener], [data-part=body]");
  const control = cell.querySelector<HTMLElement>(CONTROLS);
  if (opener) opener.click();
  else if (control) control.focus();
  else pressCell(cell, "click");
  return true;
}

/** Does by key what the mouse does there, with a place, so that a menu opens there. Returns whether nothing acted on it. */
export function pressCell(cell: Element, type: "click" | "contextmenu"): boolean {
  const { left: clientX, bottom: clientY } = cell.getBoundingClientRect();
  return cell.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true, clientX, clientY }));
}
