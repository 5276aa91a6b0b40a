import type { Entity } from "../../../base/records/Entity";
import type { GridModel } from "../GridModel";

const CONTROLS = "button:enabled, a[href], input:enabled";

/** Opens what hangs on the focused row, goes to the cell's first button, or else does what a click there does. */
export function enterCell(grid: Element): boolean {
  const cell = grid.querySelector(".grid-cell.focused");
  if (!cell) return false;
  const opener = cell.querySelector<HTMLElement>("[data-part=opener], [data-part=body]");
  const control = cell.querySelector<HTMLElement>(CONTROLS);
  if (opener) opener.click();
  else if (control) control.focus();
  else click(cell);
  return true;
}

/** With a place, so that a menu opens there. */
function click(cell: Element): void {
  const { left: clientX, bottom: clientY } = cell.getBoundingClientRect();
  cell.dispatchEvent(new MouseEvent("click", { bubbles: true, cancelable: true, clientX, clientY }));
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
