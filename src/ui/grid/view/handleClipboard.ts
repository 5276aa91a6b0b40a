import type { ClipboardEvent } from "react";
import type { Entity } from "../../../base/records/Entity";
import type { GridModel } from "../GridModel";

/** Listeners that copy and paste cells, as long as no text in the page is what the user means. */
export function handleClipboard<R extends Entity>(grid: GridModel<R>) {
  const copy = (event: ClipboardEvent, erase: boolean) => {
    if (event.target !== event.currentTarget || !getSelection()?.isCollapsed) return;
    if (!grid.clipboard.hasCells) return;
    event.clipboardData.setData("text/plain", grid.clipboard.getCellData("raw", erase));
    event.preventDefault();
  };
  return {
    onCopy: (event: ClipboardEvent) => copy(event, false),
    onCut: (event: ClipboardEvent) => copy(event, !grid.isReadOnly),
    onPaste: (event: ClipboardEvent) => {
      const text = event.clipboardData.getData("text/plain");
      if (!text || (event.target !== event.currentTarget && !takesBlock(grid, text))) return;
      grid.editing.cancel();
      grid.clipboard.putCellData(text);
      grid.view?.focus();
      event.preventDefault();
    },
  };
}

/** Several lines pasted into an empty editor of one line are meant for the cells from there on. */
function takesBlock<R extends Entity>({ editing }: GridModel<R>, text: string): boolean {
  const field = editing.edit?.field;
  return Boolean(field && text.includes("\n") && !field.text && !field.get("multiline"));
}
