import { timestamp } from "../../../base/dates/times";
import type { PhotoMarker } from "../../../core/device/images";
import type { FileRef } from "../../../data/files/FileRef";
import { FileService } from "../../../data/files/FileService";
import { releaseFiles } from "../../../data/files/releaseFiles";
import type { Component } from "../../../ui/Component";
import type { OpenForm } from "../OpenForm";

/** Where and when a file was made. */
export interface CaptureMarker extends PhotoMarker {
  timestamp?: string;
}

/** Puts a file that was just stored into the document, in the place of the component's old one. */
export function saveFileParams(
  form: OpenForm,
  component: Component,
  property: NonNullable<FileRef["property"]>,
  storeId: string,
  marker: CaptureMarker = {},
): void {
  const { document, pages, changes } = form;
  const { dataKey } = component;
  const isRowGone = component.isDestroyed && !pages?.isDestroyed;
  if (isRowGone || !dataKey) {
    releaseFiles([{ key: "", storeId }]);
    return;
  }

  const file = FileService.getRef(document.files, dataKey, property, true);
  releaseFiles([file]);
  Object.assign(file, { fileId: null, url: undefined, storeId, timestamp: timestamp() });
  // A photo that was only turned keeps its place.
  if (marker.location?.coordinates.every(Number.isFinite)) {
    Object.assign(file, { location: marker.location, timestamp: marker.timestamp ?? file.timestamp });
  }
  document.saveOnEdit();
  changes.note(dataKey);
}
