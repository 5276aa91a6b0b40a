import { observer } from "mobx-react-lite";
import { type KeyboardEvent, useEffect, useRef } from "react";
import type { Entity } from "../../../base/records/Entity";
import { ComponentView } from "../../components/ComponentView";
import { currentPress } from "../../gestures/currentPress";
import { isComposing } from "../../isComposing";
import "../../fields/views";
import { windowStack } from "../../windows/WindowStack";
import type { GridModel } from "../GridModel";
import { isUndo } from "./handleKey";

/** The open editor, in the place of the cell's content. Leaving it completes the edit. */
export const EditedCell = observer(function EditedCell<R extends Entity>({ grid }: { grid: GridModel<R> }) {
  const ref = useRef<HTMLDivElement>(null);
  const { field, isTypedOver } = grid.editing.edit ?? {};

  useEffect(() => {
    field?.focus();
    if (isTypedOver) field?.inputElement?.select();
    return listenToLeaving(ref.current, () => grid.editing.leave());
  }, [grid, field, isTypedOver]);

  return (
    <div ref={ref} className="grid-editor" onKeyDown={(event) => handleEditorKey(grid, event)}>
      {field && <ComponentView component={field} />}
    </div>
  );
});

/** Lists, menus and windows that the editor opened lie elsewhere in the page: going there isn't leaving it. */
function listenToLeaving(cell: HTMLElement | null, leave: () => void): () => void {
  const end = new AbortController();
  const { signal } = end;
  const meet = ({ target }: Event) => {
    if (cell && !cell.contains(target as Node) && topmost(target as Node) === topmost(cell))
      currentPress.after(leave);
  };
  document.addEventListener("mousedown", meet, { signal, capture: true });
  document.addEventListener("focusin", meet, { signal });
  // A field that gives up the focus by itself has done its work; one that the whole page left, or a mask covers, has not.
  const isGivenUp = () =>
    document.hasFocus() && document.activeElement === document.body && !(cell && windowStack.covers(cell));
  const giveUp = ({ relatedTarget }: FocusEvent) => {
    if (!relatedTarget) queueMicrotask(() => isGivenUp() && currentPress.after(leave));
  };
  cell?.addEventListener("focusout", giveUp, { signal });
  return () => end.abort();
}

function topmost(node: Node): Node | undefined {
  return [...document.body.children].find((child) => child.contains(node));
}

function handleEditorKey<R extends Entity>(grid: GridModel<R>, event: KeyboardEvent): void {
  const { editing } = grid;
  event.stopPropagation(); // the grid's own keys
  const field = editing.edit?.field;
  const hasLines = field?.get("multiline") === true;
  // Enter that picks from a list ends the edit with it, unless more can be picked.
  const isPick = event.key === "Enter" && !field?.get("multiSelect") && !hasLines;
  if ((event.defaultPrevented && !isPick) || isComposing(event.nativeEvent)) return;
  const isTyped = field?.typedText !== undefined && !field.isTypedBack;
  if (event.key === "Escape") editing.cancel();
  else if (isUndo(event.nativeEvent) && !isTyped) event.preventDefault();
  else if (event.key === "Enter" && !(hasLines && event.shiftKey)) editing.enter();
  else if (event.key === "Tab") editing.startNext(event.shiftKey ? -1 : 1);
  else return;
  event.preventDefault();
  const isElsewhere = grid.surface?.grids.some((other) => other.editing.edit);
  if (!editing.edit && !isElsewhere) grid.view?.focus();
}
