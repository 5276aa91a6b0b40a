import { observer } from "mobx-react-lite";
import { type KeyboardEvent, useEffect, useRef } from "react";
import type { Entity } from "../../../base/records/Entity";
import type { GridModel } from "../GridModel";

/** The open editor, in the place of the cell's content. Leaving it completes the edit. */
export const EditedCell = observer(function EditedCell<R extends Entity>({ grid }: { grid: GridModel<R> }) {
  const ref = useRef<HTMLDivElement>(null);
  const { edit } = grid.editing;

  useEffect(() => {
    const cell = ref.current;
    cell?.querySelector<HTMLElement>("input, textarea, select, button, [tabindex]")?.focus();
    const leave = ({ target }: Event) => {
      if (cell && isBeside(cell, target as Node)) grid.editing.complete();
    };
    document.addEventListener("pointerdown", leave, true);
    document.addEventListener("focusin", leave);
    return () => {
      document.removeEventListener("pointerdown", leave, true);
      document.removeEventListener("focusin", leave);
    };
  }, [grid]);

  return (
    <div ref={ref} className="grid-editor" onKeyDown={(event) => handleEditorKey(grid, event)}>
      {edit?.editor.draw()}
    </div>
  );
});

/** Lists, menus and windows that the editor opened lie elsewhere in the page, and don't end it. */
function isBeside(cell: Node, target: Node): boolean {
  return !cell.contains(target) && topmost(target) === topmost(cell);
}

function topmost(node: Node): Node | undefined {
  return [...document.body.children].find((child) => child.contains(node));
}

function handleEditorKey<R extends Entity>(grid: GridModel<R>, event: KeyboardEvent): void {
  const { editing } = grid;
  event.stopPropagation(); // the grid's own keys
  if (event.defaultPrevented || event.nativeEvent.isComposing) return;
  if (event.key === "Escape") editing.cancel();
  else if (event.key === "Enter" && !editing.edit?.editor.isTextArea) editing.complete();
  else if (event.key === "Tab") editing.startNext(event.shiftKey ? -1 : 1);
  else return;
  event.preventDefault();
  if (!editing.edit) grid.view?.focus();
}
