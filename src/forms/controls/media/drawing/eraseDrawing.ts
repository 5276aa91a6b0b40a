import { UI } from "../../../../ui/UI";
import type { DrawingField } from "./DrawingField";

/** Takes away what was put last: first the layer, then the photo. Missing files go without a question. */
export async function eraseDrawing(field: DrawingField): Promise<void> {
  field.flush(); // a stroke made just now is part of the layer
  const { missing, src, canvasSrc, srcLock, notes } = field;
  const ownPhoto = src && !srcLock;
  if (missing.includes("canvasSrc")) {
    field.clearSrc("canvasSrc");
    UI.ghostMsg("Missing sketch erased.");
  } else if (missing.includes("src")) {
    field.clearSrc("src");
    UI.ghostMsg("Missing photo erased.");
  } else if (canvasSrc) {
    const takesNotes = !ownPhoto && notes.length > 0;
    if (takesNotes && !(await confirm("Erase sketch and notes?"))) return;
    if (takesNotes) clearNotes(field);
    field.clearSrc("canvasSrc");
  } else if (ownPhoto) {
    if (!(await confirm(`Erase photo${notes.length > 0 ? " and notes" : ""}?`))) return;
    clearNotes(field);
    field.clearSrc("src");
  }
}

function confirm(question: string): Promise<boolean> {
  return UI.confirmWarning("Confirm Erase", question);
}

function clearNotes(field: DrawingField): void {
  if (field.notes.length > 0) field.setNotes([]);
  if (field.tool === "note") field.tool = "";
}
