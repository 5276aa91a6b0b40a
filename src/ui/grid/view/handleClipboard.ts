import type { ClipboardEvent } from "react";
import { ownSpelling } from "../../../base/numbers/TableMarks";
import type { Entity } from "../../../base/records/Entity";
import type { GridModel } from "../GridModel";

/** Listeners that copy and paste cells, as long as no text in the page is what the user means. */
export function handleClipboard<R extends Entity>(grid: GridModel<R>) {
  const copy = (event: ClipboardEvent, erase: boolean) => {
    if (!hasFocus(event) || !getSelection()?.isCollapsed) return;
    if (!grid.clipboard.hasCells) return;
    event.clipboardData.setData("text/plain", grid.clipboard.getCellData("raw", erase));
    event.preventDefault();
  };
  return {
    onCopy: (event: ClipboardEvent) => copy(event, false),
    onCut: (event: ClipboardEvent) => copy(event, !grid.isReadOnly),
    onPaste: (event: ClipboardEvent) => {
      const text = event.clipboardData.getData("text/plain");
      if (!text) return;
      if (hasFocus(event) || takesBlock(grid, text)) {
        grid.editing.cancel();
        grid.clipboard.putCellData(text);
        grid.view?.focus();
      } else if (!takesNumber(grid, text)) return;
      event.preventDefault();
    },
  };
}

/** The event's target is no help: it is where the caret stands, which a press puts into any text nearby. */
function hasFocus({ currentTarget }: ClipboardEvent): boolean {
  return document.activeElement === currentTarget;
}

/** Several cells pasted in place of all that an editor holds are meant for the cells from there on, unless one writes on in it. */
function takesBlock<R extends Entity>({ editing }: GridModel<R>, text: string): boolean {
  const field = editing.edit?.field;
  const input = field?.inputElement;
  if (!input || !/[\t\n]/.test(text)) return false;
  return isAllSelected(input) && !(input instanceof HTMLTextAreaElement && !field?.get("selectOnFocus"));
}

/** A number that takes the place of a cell's is spelled as in a pasted block. False where the browser can paste it as it is. */
function takesNumber<R extends Entity>({ editing }: GridModel<R>, text: string): boolean {
  const { edit } = editing;
  const places = edit?.column.settings.places;
  if (places === undefined || !edit?.field.inputElement || !isAllSelected(edit.field.inputElement))
    return false;
  edit.isPassing = true;
  const spelled = ownSpelling([text])(text, places);
  if (spelled !== text) edit.field.enterText(spelled);
  return spelled !== text;
}

export function isAllSelected({
  selectionStart,
  selectionEnd,
  value,
}: HTMLInputElement | HTMLTextAreaElement) {
  return selectionStart === 0 && selectionEnd === value.length;
}
