import { timestamp } from "../../../base/dates/times";
import { getCurrentLocation } from "../../../core/device/geolocation";
import type { PhotoMarker } from "../../../core/device/images";
import type { FileRef } from "../../../data/files/FileRef";
import { FileService } from "../../../data/files/FileService";
import { releaseFiles } from "../../../data/files/releaseFiles";
import { replaceFile } from "../../../data/files/replaceFile";
import type { Component } from "../../../ui/Component";
import type { FileControl } from "../../controls/kinds";
import type { OpenForm } from "../OpenForm";

/** In bytes. */
export const LARGEST_FILE = 50 * 1024 * 1024;

/** Where and when a file was made. */
export interface CaptureMarker extends PhotoMarker {
  timestamp?: string;
}

const last = new WeakMap<Component, Promise<unknown>>();

/**
 * Works on a component's files once everything begun before is done, so that what the user did last is what stays.
 * The form isn't left before the work is done. `isNewest` says whether the user has done nothing more since.
 */
export function inTurn<T>(
  form: OpenForm,
  component: Component,
  work: (isNewest: () => boolean) => Promise<T>,
): Promise<T> {
  const workNow = () => work(() => last.get(component) === turn);
  const turn: Promise<T> = (last.get(component) ?? Promise.resolve()).then(workNow, workNow);
  last.set(component, turn);
  return form.store(turn);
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

  const file = replaceFile(document.files, dataKey, property, storeId);
  // A photo that was only turned keeps its place.
  if (marker.location?.coordinates.every(Number.isFinite)) {
    Object.assign(file, { location: marker.location, timestamp: marker.timestamp ?? file.timestamp });
  }
  document.saveOnEdit();
  changes.note(dataKey);
}

/** Takes away one of a component's files, such as the photo or the drawn layer of a drawing. */
export function clearCanvas(
  form: OpenForm,
  component: Component,
  property: NonNullable<FileRef["property"]>,
): void {
  component.set({ [property]: undefined });
  dropFile(form, component, property);
}

/** Takes one of a component's files out of the document, whatever the component shows by now. */
export function dropFile(
  { document, changes, repeaters }: OpenForm,
  component: Component,
  property: NonNullable<FileRef["property"]>,
): void {
  const { dataKey } = component;
  const file = dataKey && FileService.getRef(document.files, dataKey, property);
  if (!file) return;

  releaseFiles([file]);
  document.files.splice(document.files.indexOf(file), 1);
  document.saveOnEdit();
  changes.during(() => {
    if (property === "src") repeaters.show(dataKey, null);
    changes.note(dataKey);
  });
}

/** Shows a photo or video that was just stored, also where a repeater shows it again. */
export async function showFile(
  form: OpenForm,
  control: FileControl,
  storeId: string,
  isNew?: boolean,
): Promise<void> {
  if (control.isDestroyed) return;
  const address = await FileService.getURL(storeId, control.ended);
  control.setSrc(address, "src", isNew);
  form.changes.during(() => form.repeaters.show(control.dataKey ?? "", address));
}

/** The time, and where the device is if it knows at once. */
export function currentMarker(): Promise<CaptureMarker> {
  return new Promise((resolve) =>
    getCurrentLocation(true, (fix) =>
      resolve({
        location: fix && { coordinates: [fix.longitude, fix.latitude] },
        timestamp: timestamp(),
      }),
    ),
  );
}
