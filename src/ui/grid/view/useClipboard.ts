import { type RefObject, useEffect } from "react";
import { ownSpelling } from "../../../base/numbers/TableMarks";
import type { Entity } from "../../../base/records/Entity";
import { writeBlock } from "../clipboard/readBlock";
import type { GridModel } from "../GridModel";

/**
 * Copies and pastes cells while the grid has the focus, as long as no text in the page is what the user means. It listens to
 * the whole page: browsers send these events to where the caret stands, which may be in another field or nowhere.
 */
export function useClipboard<R extends Entity>(
  grid: GridModel<R>,
  root: RefObject<HTMLElement | null>,
): void {
  const { hasClipboard } = grid.settings;
  useEffect(() => {
    if (!hasClipboard) return;
    const end = new AbortController();
    const take = (event: ClipboardEvent) => {
      const { activeElement } = document;
      const { type, clipboardData } = event;
      if (!clipboardData || !root.current?.contains(activeElement)) return;
      const isInCell = !grid.view?.hasFocus;
      const isTaken =
        type === "paste"
          ? paste(grid, clipboardData.getData("text/plain"), isInCell)
          : isInCell
            ? copyEmpty(grid, clipboardData)
            : copy(grid, clipboardData, type === "cut" && !grid.isReadOnly);
      if (isTaken) event.preventDefault();
    };
    for (const name of ["copy", "cut", "paste"] as const)
      document.addEventListener(name, take, { capture: true, signal: end.signal });
    return () => end.abort();
  }, [grid, root, hasClipboard]);
}

function copy<R extends Entity>({ clipboard }: GridModel<R>, data: DataTransfer, erase: boolean): boolean {
  if (!getSelection()?.isCollapsed || !clipboard.hasCells) return false;
  data.setData("text/plain", clipboard.getCellData("raw", erase));
  return true;
}

/** An empty input gives the browser nothing to copy: what was copied before would be pasted next. */
function copyEmpty<R extends Entity>({ editing }: GridModel<R>, data: DataTransfer): boolean {
  const field = editing.edit?.field;
  if (!field?.isEmpty || field.text) return false;
  data.setData("text/plain", writeBlock([[""]]));
  return true;
}

/** False leaves the text to what has the focus in a cell. */
function paste<R extends Entity>(grid: GridModel<R>, text: string, isInCell: boolean): boolean {
  if (!text) return false;
  if (isInCell && !takesBlock(grid, text)) return takesNumber(grid, text);
  grid.editing.cancel();
  grid.beginRow();
  grid.clipboard.putCellData(text);
  grid.view?.focus();
  return true;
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
  edit.stage = "reached";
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
