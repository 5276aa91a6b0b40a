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
import type { Edit } from "../editing/CellEditing";
import type { GridModel } from "../GridModel";
import { choosesRow, moves } from "./handleKey";
import { isAllSelected } from "./useClipboard";

/** Blanks part its words. In "16 1/2" they don't. */
const SENTENCE = /\D\s|\s\D/;

const UP_OR_DOWN = /^(Arrow|Page)(Up|Down)$/;
const TO_A_SIDE = /^(Arrow(Left|Right)|Control\+(Home|End))$/;

/** The open editor, in the place of the cell's content. Leaving it completes the edit. */
export const EditedCell = observer(function EditedCell<R extends Entity>({ grid }: { grid: GridModel<R> }) {
  const ref = useRef<HTMLDivElement>(null);
  const field = grid.editing.edit?.field;

  useEffect(() => {
    field?.focus();
    const input = field?.inputElement;
    if (grid.editing.edit?.stage === "opened") goBehindText(input);
    else if (grid.settings.isFilledIn) input?.select();
    return listenToLeaving(ref.current, () => grid.editing.leave());
  }, [grid, field]);

  return (
    <div
      ref={ref}
      className="grid-editor"
      onBeforeInput={({ target }) => {
        const { edit } = grid.editing;
        if (edit && isAllSelected(target as HTMLInputElement)) edit.stage = "reached";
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
  if (!edit) return;
  const { field, stage } = edit;
  const input = field.inputElement;
  const isWhole = input !== undefined && event.target === input && isAllSelected(input);
  const isFirst = isWhole && stage === "reached" && input === document.activeElement;
  const isDouble = event.detail === 2;
  // The browser would drag a selected text away, and leave it selected when it is pressed twice. A list's or calendar's is
  // chosen as a whole anyway.
  const isSecond = isWhole && stage === "pressed" && !(isDouble && field instanceof PickerField);
  edit.stage = isFirst ? "pressed" : "opened";
  if (isFirst) keepSelection();
  else if (isSecond) goBehindText(input);
  if (isFirst || (isSecond && isDouble)) event.preventDefault();
}

/**
 * A list or calendar opens with its cell. Until somebody uses it, keys lead on to other cells; only in an empty cell does the
 * arrow down lead into it.
 */
function passesPicker<R extends Entity>({ settings, editing }: GridModel<R>, event: KeyboardEvent): boolean {
  const { field, stage } = editing.edit ?? {};
  if (!settings.isFilledIn || !(field instanceof PickerField) || field.isPickerUsed) return false;
  const chord = chordOf(event);
  if (chord === "ArrowUp") return true;
  const leads = UP_OR_DOWN.test(chord) || TO_A_SIDE.test(chord);
  return leads && stage === "reached" && !(chord === "ArrowDown" && field.isEmpty);
}

function handleEditorKey<R extends Entity>(grid: GridModel<R>, event: KeyboardEvent): void {
  const { editing } = grid;
  event.stopPropagation(); // the grid's own keys
  const field = editing.edit?.field;
  const hasLines = field?.get("multiline") === true;
  // Enter that picks from a list ends the edit with it, unless more can be picked.
  const isPick = event.key === "Enter" && !field?.get("multiSelect") && !hasLines;
  if ((event.defaultPrevented && !isPick) || isComposing(event.nativeEvent)) return;
  const leading = grid.settings.isFilledIn && leadsOn(editing.edit, chordOf(event)) ? event.key : undefined;
  let goesOn = true;
  if (event.key === "Escape") editing.cancel(editing.edit?.refused);
  else if (event.key === "Enter" && !(hasLines && event.shiftKey)) editing.enter();
  else if (leading === "ArrowUp" || leading === "ArrowDown") editing.enter(leading === "ArrowUp" ? -1 : 1);
  else if (event.key === "Tab" || leading === "ArrowLeft" || leading === "ArrowRight")
    goesOn = editing.startNext(event.shiftKey || leading === "ArrowLeft" ? -1 : 1);
  else if (leading) goFar(grid, event);
  else if (choosesCells(grid, event)) moves(grid, event.nativeEvent);
  else {
    if (editing.edit) usesText(editing.edit, event);
    return;
  }
  const isElsewhere = grid.surface?.grids.some((other) => other.editing.edit);
  if (!editing.edit && !isElsewhere) grid.view?.focus();
  // Where no cell comes next, Tab leaves the grid: what is typed here would replace the last one.
  const leaves = event.key === "Tab" && !goesOn && !editing.edit && grid.settings.isFilledIn;
  if (!leaves) event.preventDefault();
}

/**
 * As in a spreadsheet, keys that lead to other cells end what is typed. In a text that has been opened they move the cursor,
 * and also in half a name or a sentence; those that lead up and down do so where it has several lines.
 */
function leadsOn<R extends Entity>(edit: Edit<R> | undefined, chord: string): boolean {
  if (!edit) return false;
  const { field, stage } = edit;
  const isTyped = field.typedText !== undefined && !field.isTypedBack;
  if (UP_OR_DOWN.test(chord))
    return !((stage === "opened" || isTyped) && hasSeveralLines(field.inputElement));
  const isPart = isTyped && (field.takesNames || SENTENCE.test(field.text));
  return TO_A_SIDE.test(chord) && stage !== "opened" && !isPart;
}

/** From a value that is still selected as a whole, Shift and an arrow choose more cells. The edit ends with that. */
function choosesCells<R extends Entity>(grid: GridModel<R>, event: KeyboardEvent): boolean {
  const { edit } = grid.editing;
  const input = edit?.field.inputElement;
  const isWhole = edit?.stage !== "opened" && input !== undefined && isAllSelected(input);
  if (!grid.settings.isFilledIn || !isWhole || !/^Shift\+Arrow/.test(chordOf(event))) return false;
  return grid.editing.leaveCell();
}

/** To another page of rows, or to the first or last one. */
function goFar<R extends Entity>(grid: GridModel<R>, { nativeEvent }: KeyboardEvent): void {
  if (!grid.editing.leaveCell()) return;
  moves(grid, nativeEvent);
  const { record, column } = grid.focus;
  if (record && column) grid.editing.start(record, column);
}

/** Some keys set the cursor, and others would spoil a value that is still selected as a whole. */
function usesText<R extends Entity>(edit: Edit<R>, event: KeyboardEvent): void {
  const input = edit.field.inputElement;
  if (choosesRow(event) && input && isAllSelected(input)) event.preventDefault();
  if (!/^(Arrow|Home|End|F2)/.test(event.key)) return;
  edit.stage = "opened";
  if (event.key === "F2") goBehindText(input);
}

function goBehindText(input: HTMLInputElement | HTMLTextAreaElement | undefined): void {
  input?.setSelectionRange(input.value.length, input.value.length);
}

/** Whether a text takes several lines as it is drawn. */
function hasSeveralLines(input: HTMLInputElement | HTMLTextAreaElement | undefined): boolean {
  if (!(input instanceof HTMLTextAreaElement)) return false;
  const { height } = input.style;
  input.style.height = "0"; // it can be as high as the cells beside it
  const { lineHeight, paddingTop, paddingBottom } = getComputedStyle(input);
  const [line, ...paddings] = [lineHeight, paddingTop, paddingBottom].map(Number.parseFloat);
  const textHeight = input.scrollHeight - paddings[0] - paddings[1];
  input.style.height = height;
  return textHeight > 1.5 * line;
}

/** A key with those that are held down, such as "Control+Home". */
function chordOf({ key, shiftKey, ctrlKey, altKey, metaKey }: KeyboardEvent): string {
  const held = [shiftKey && "Shift", altKey && "Alt", (ctrlKey || metaKey) && "Control"];
  return [...held.filter(Boolean), key].join("+");
}
