import type { FormContent, LocationMarker } from "./FormContent.ts";
import { fieldsOfMarkers, markersOf } from "./locationOf.ts";

/** The content without the values, files and places under some keys. */
export function without(content: FormContent, isTaken: (key: string) => boolean): FormContent {
  return {
    ...content,
    data: content.data.filter(({ k }) => !isTaken(k)),
    files: content.files.filter(({ key }) => !isTaken(key)),
    locationMarkers: mixedMarkers(content, {}, isTaken),
  };
}

/** Devices look at the last one to tell whether it is time for another: it stays the last. */
export function mixedMarkers(
  content: Pick<FormContent, "locationMarkers">,
  other: Pick<FormContent, "locationMarkers">,
  isTaken: (key: string) => boolean,
): LocationMarker[] {
  const isPlaceTaken = (marker: LocationMarker) => fieldsOfMarkers([marker]).some(isTaken);
  return [
    ...markersOf(other).filter(isPlaceTaken),
    ...markersOf(content).filter((marker) => !isPlaceTaken(marker)),
  ];
}
