import { type KeyboardEvent, useLayoutEffect, useRef } from "react";
import { flushSync } from "react-dom";
import { clock, type Timer } from "../../../base/dates/clock";
import type { Entity } from "../../../base/records/Entity";
import type { AwaitedCell } from "../CellFocus";
import type { GridModel } from "../GridModel";

/** Whether an element has the keyboard for a whole grid: the grid itself, or the field of the cell that waits for its first word. */
export function hasKeys(grid: Element | null, element: Element | null): boolean {
  return element !== null && (element === grid || element === grid?.querySelector(".grid-first-word"));
}

/**
 * Lies over an empty cell that waits for its first word. Input methods compose words in text fields only: what they compose
 * here goes on in the cell's editor. All other keys are the grid's.
 */
export function FirstWord<R extends Entity>({ grid, cell }: { grid: GridModel<R>; cell: AwaitedCell<R> }) {
  const input = useRef<HTMLInputElement>(null);
  const end = useRef<Timer>(undefined);
  const { column } = cell;
  const { editing } = grid;

  useLayoutEffect(() => {
    const field = input.current;
    if (!field) return;
    if (grid.view?.hasFocus) field.focus({ preventScroll: true });
    return () => {
      if (document.activeElement === field) grid.view?.focus();
      // Whoever goes elsewhere ends the word, too.
      const record = field.value && (cell.record ?? grid.beginRow(cell.column));
      if (record) grid.editing.retype(record, cell.column, field.value);
    };
  }, [grid, cell]);

  /** Goes on in the editor. Returns whether there was a word. */
  const goOn = () => {
    const field = input.current;
    const text = field?.value;
    if (!field || !text) return false;
    field.value = "";
    flushSync(() => {
      const record = cell.record ?? grid.beginRow(column);
      if (record && editing.start(record, column, "opened")) editing.edit?.field.enterText(text);
    });
    return true;
  };

  const handleKey = (event: KeyboardEvent) => {
    const isComposed = event.nativeEvent.isComposing || event.keyCode === 229; // of the first key, only the code tells
    if (isComposed) event.stopPropagation();
    else if (goOn()) passOn(event);
  };

  return (
    <input
      ref={input}
      className="grid-first-word"
      aria-label={cell.record ? column.label : "New row"}
      placeholder=" "
      inputMode="none"
      tabIndex={-1}
      onKeyDown={handleKey}
      // In Korean, the next syllable follows at once.
      onCompositionStart={() => clock.clearTimeout(end.current)}
      onCompositionEnd={() => {
        end.current = clock.setTimeout(goOn, 0);
      }}
    />
  );
}

/** The key that has ended a word is meant for the editor by now. */
function passOn(event: KeyboardEvent): void {
  event.stopPropagation();
  const isLeft = document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", event.nativeEvent));
  if (!isLeft) event.preventDefault();
}
