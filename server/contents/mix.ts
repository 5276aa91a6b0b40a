import type { FormContent, LocationMarker } from "./FormContent.ts";
import { fieldsOfMarkers, markersOf } from "./locationOf.ts";

type Values = Pick<FormContent, "data" | "files" | "locationMarkers">;

export const nothing: Values = { data: [], files: [] };

/** The content, with the values, files and places of the other one under the keys that are taken. */
export function mix(content: FormContent, other: Values, isTaken: (key: string) => boolean): FormContent {
  return {
    ...content,
    data: [...content.data.filter(({ k }) => !isTaken(k)), ...other.data.filter(({ k }) => isTaken(k))],
    files: [
      ...content.files.filter(({ key }) => !isTaken(key)),
      ...other.files.filter(({ key }) => isTaken(key)),
    ],
    locationMarkers: mixedMarkers(content, other, isTaken),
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
