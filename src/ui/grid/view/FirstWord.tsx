import { type KeyboardEvent, useLayoutEffect, useRef } from "react";
import { flushSync } from "react-dom";
import type { Entity } from "../../../base/records/Entity";
import type { AwaitedCell } from "../CellFocus";
import type { GridModel } from "../GridModel";

/** Whether an element has the keyboard for a whole grid: the grid itself, or the field of the cell that waits for its first word. */
export function hasKeys(grid: Element | null, element: Element | null): boolean {
  return element !== null && (element === grid || element === grid?.querySelector(".grid-first-word"));
}

/**
 * Lies over an empty cell that waits for its first word. Input methods compose words in text fields only, and lose the one at
 * which the focus moves: what they compose here goes to the cell once another key or a press ends it. All other keys are the
 * grid's.
 */
export function FirstWord<R extends Entity>({ grid, cell }: { grid: GridModel<R>; cell: AwaitedCell<R> }) {
  const input = useRef<HTMLInputElement>(null);

  useLayoutEffect(() => {
    const field = input.current;
    if (!field) return;
    if (grid.view?.hasFocus) field.focus({ preventScroll: true });
    return () => {
      if (document.activeElement === field) grid.view?.focus();
      const word = takeWord(grid, cell, field);
      if (word) grid.editing.retype(word.record, cell.column, word.text);
    };
  }, [grid, cell]);

  const handleKey = (event: KeyboardEvent<HTMLInputElement>) => {
    // Of a word's first key, only the code tells. Shift alone comes before a capital.
    const isComposed = event.nativeEvent.isComposing || event.keyCode === 229 || event.key === "Shift";
    if (isComposed) return event.stopPropagation();
    const word = takeWord(grid, cell, event.currentTarget);
    if (word) {
      editOn(grid, cell, word);
      passOn(event);
    } else if (event.key === "Tab") grid.view?.focus(); // it leads on from there
  };

  return (
    <input
      ref={input}
      className="grid-first-word"
      aria-label={cell.record ? cell.column.label : "New row"}
      placeholder=" "
      inputMode="none"
      tabIndex={-1}
      onKeyDown={handleKey}
    />
  );
}

interface Word<R extends Entity> {
  record: R;
  text: string;
}

/** Takes what has been composed out of the field. Its row begins with it, if there is none yet. */
function takeWord<R extends Entity>(
  grid: GridModel<R>,
  { record, column }: AwaitedCell<R>,
  field: HTMLInputElement,
): Word<R> | undefined {
  const text = field.value;
  field.value = "";
  const owner = text.trim() ? (record ?? grid.beginRow(column)) : undefined;
  return owner && { record: owner, text };
}

/** Goes on with a word in the cell's editor, behind the text. */
function editOn<R extends Entity>(
  { editing }: GridModel<R>,
  { column }: AwaitedCell<R>,
  { record, text }: Word<R>,
): void {
  flushSync(() => editing.start(record, column, "opened") && editing.edit?.field.enterText(text));
  if (editing.edit) editing.edit.stage = "reached"; // the arrows lead on from what is typed
}

/** The key that has ended a word is meant for the editor by now. */
function passOn(event: KeyboardEvent): void {
  event.stopPropagation();
  const isLeft = document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", event.nativeEvent));
  if (!isLeft) event.preventDefault();
}
