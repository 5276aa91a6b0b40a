import { observer } from "mobx-react-lite";
import { type KeyboardEvent, type MouseEvent, useEffect, useRef } from "react";
import type { Entity } from "../../../base/records/Entity";
import { ComponentView } from "../../components/ComponentView";
import { PickerField } from "../../fields/PickerField";
import { keepSelection } from "../../fields/textInput";
import { currentPress } from "../../gestures/currentPress";
import { isComposing } from "../../isComposing";
import "../../fields/views";
import { windowStack } from "../../windows/WindowStack";
import type { GridModel } from "../GridModel";
import { isAllSelected } from "./useClipboard";

/** Blanks part its words. In "16 1/2" they don't. */
const SENTENCE = /\D\s|\s\D/;

/** The open editor, in the place of the cell's content. Leaving it completes the edit. */
export const EditedCell = observer(function EditedCell<R extends Entity>({ grid }: { grid: GridModel<R> }) {
  const ref = useRef<HTMLDivElement>(null);
  const field = grid.editing.edit?.field;

  useEffect(() => {
    field?.focus();
    if (grid.settings.isFilledIn && grid.editing.edit?.isPassing) field?.inputElement?.select();
    return listenToLeaving(ref.current, () => grid.editing.leave());
  }, [grid, field]);

  return (
    <div
      ref={ref}
      className="grid-editor"
      onBeforeInput={({ target }) => {
        const { edit } = grid.editing;
        if (edit && isAllSelected(target as HTMLInputElement)) edit.isPassing = true;
      }}
      onMouseDown={(event) => handleEditorPress(grid, event)}
      onKeyDownCapture={(event) => passesPicker(grid, event) && handleEditorKey(grid, event)}
      onKeyDown={(event) => handleEditorKey(grid, event)}
    >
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

/** The first press on a cell leaves its text selected, also where a key has led there before. The next one sets the cursor. */
function handleEditorPress<R extends Entity>({ editing: { edit } }: GridModel<R>, event: MouseEvent): void {
  if (!edit?.isPassing) return;
  edit.isPassing = false;
  const { field } = edit;
  const input = field.inputElement;
  if (!input || event.target !== input || input !== document.activeElement) return;
  if (!field.get("selectOnFocus") || !isAllSelected(input)) return;
  event.preventDefault();
  keepSelection();
}

/**
 * A list or calendar opens with its cell. Until somebody uses it, the arrows go on to other cells; only in an empty cell does the
 * one that points down lead into it.
 */
function passesPicker<R extends Entity>({ settings, editing }: GridModel<R>, event: KeyboardEvent): boolean {
  const { field, isPassing } = editing.edit ?? {};
  if (!settings.isFilledIn || !(field instanceof PickerField) || field.isPickerUsed) return false;
  if (isArrow(event, "Down")) return isPassing === true && !field.isEmpty;
  return isArrow(event, "Up") || (isPassing === true && isArrow(event, "Left", "Right"));
}

function handleEditorKey<R extends Entity>(grid: GridModel<R>, event: KeyboardEvent): void {
  const { editing } = grid;
  event.stopPropagation(); // the grid's own keys
  const field = editing.edit?.field;
  const hasLines = field?.get("multiline") === true;
  // Enter that picks from a list ends the edit with it, unless more can be picked.
  const isPick = event.key === "Enter" && !field?.get("multiSelect") && !hasLines;
  if ((event.defaultPrevented && !isPick) || isComposing(event.nativeEvent)) return;
  // As in a spreadsheet, the arrows end what is typed, and go on. In a text of several lines they move the cursor, and to the
  // sides also in half a name or a sentence.
  const isEntry = grid.settings.isFilledIn && field?.get("selectOnFocus") && !field.text.includes("\n");
  const isTyped = field?.typedText !== undefined && !field.isTypedBack;
  const isPart = isTyped && (field.takesNames || SENTENCE.test(field.text));
  const isPassing = isEntry && editing.edit?.isPassing && !isPart && isArrow(event, "Left", "Right");
  let goesOn = true;
  if (event.key === "Escape") editing.cancel(editing.edit?.refused);
  else if (event.key === "Enter" && !(hasLines && event.shiftKey)) editing.enter();
  else if (isEntry && isArrow(event, "Up", "Down")) editing.enter(event.key === "ArrowUp" ? -1 : 1);
  else if (event.key === "Tab" || isPassing)
    goesOn = editing.startNext(event.shiftKey || event.key === "ArrowLeft" ? -1 : 1);
  else {
    if (editing.edit && /^(Arrow|Home|End|F2)/.test(event.key)) editing.edit.isPassing = false;
    return;
  }
  const isElsewhere = grid.surface?.grids.some((other) => other.editing.edit);
  if (!editing.edit && !isElsewhere) grid.view?.focus();
  // Where no cell comes next, Tab leaves the grid: what is typed here would replace the last one.
  const leaves = event.key === "Tab" && !goesOn && !editing.edit && grid.settings.isFilledIn;
  if (!leaves) event.preventDefault();
}

function isArrow(
  { key, shiftKey, ctrlKey, altKey, metaKey }: KeyboardEvent,
  ...directions: ("Up" | "Down" | "Left" | "Right")[]
): boolean {
  return directions.some((each) => key === `Arrow${each}`) && !(shiftKey || ctrlKey || altKey || metaKey);
}
