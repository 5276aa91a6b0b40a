/*
 * Empties the control first, then releases the stored file, removes its reference, saves the
 * document and notes the change for the field's key.
 */
import type { FileRef } from "../../../data/files/FileRef";
import { FileService } from "../../../data/files/FileService";
import { releaseFiles } from "../../../data/files/releaseFiles";
import type { Component } from "../../../ui/Component";
import type { OpenForm } from "../OpenForm";

/** Takes the photo or the drawn layer of a drawing out of the document. */
export function clearCanvas(
  form: OpenForm,
  drawing: Component,
  property: NonNullable<FileRef["property"]>,
): void {
  const { document, changes, repeaters } = form;
  const { dataKey } = drawing;
  drawing.set({ [property]: undefined });
  const file = dataKey && FileService.getRef(document.files, dataKey, property);
  // With nothing stored the control is still emptied, but the document isn't saved as edited.
  if (!file) return;

  releaseFiles([file]);
  document.files.splice(document.files.indexOf(file), 1);
  document.saveOnEdit();
  changes.during(() => {
    // Repeaters pass on the photo alone, so removing a layer leaves their targets as they are.
    if (property === "src") repeaters.show(dataKey, null);
    changes.note(dataKey);
  });
}
