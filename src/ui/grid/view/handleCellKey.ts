import type { Entity } from "../../../base/records/Entity";
import type { GridModel } from "../GridModel";

const controls = "button:enabled, a[href], input:enabled";

/** Goes from the grid into its focused cell: opens what hangs on the row, or goes to the cell's first button. */
export function enterCell(grid: Element): boolean {
  const cell = grid.querySelector(".grid-cell.focused");
  const opener = cell?.querySelector<HTMLElement>("[data-part=opener], [data-part=body]");
  const control = cell?.querySelector<HTMLElement>(controls);
  if (opener) opener.click();
  else control?.focus();
  return Boolean(opener || control);
}

/** What a key does while something in a cell has the focus: the arrows go on to the next, Escape back to the grid. */
export function handleCellKey<R extends Entity>(grid: GridModel<R>, event: KeyboardEvent): void {
  const focused = event.target as HTMLElement;
  const cell = focused.closest(".grid-cell:not(.edited)");
  const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
  if (!cell || event.defaultPrevented || !(step || event.key === "Escape")) return;
  const all = [...cell.querySelectorAll<HTMLElement>(controls)];
  if (step) all[all.indexOf(focused) + step]?.focus();
  else grid.view?.focus();
  event.preventDefault();
}
