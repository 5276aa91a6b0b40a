import type { FormContent, LocationMarker } from "../records/FormContent.ts";

/** The places where a document was made, each once, for the map. That of a hidden field stays hidden. */
export function locationOf(content: FormContent, restriction: { isOutOfSight(key: string): boolean }) {
  const pairs = markersOf(content)
    .filter((marker) => !fieldsOfMarkers([marker]).some((key) => restriction.isOutOfSight(key)))
    .map((marker) => marker?.location?.coordinates)
    .filter((pair) => Array.isArray(pair) && pair.length === 2 && pair.every(Number.isFinite));
  const coordinates = [...new Map(pairs.map((pair) => [String(pair), pair])).values()];
  return coordinates.length ? { coordinates } : undefined;
}

export function markersOf({ locationMarkers }: Pick<FormContent, "locationMarkers">): LocationMarker[] {
  return Array.isArray(locationMarkers) ? locationMarkers : [];
}

/** The data keys of the fields that places were noted for. Those that a device notes by itself belong to none. */
export function fieldsOfMarkers(markers: LocationMarker[]): string[] {
  return markers.flatMap((marker) => (typeof marker?.key === "string" ? marker.key : []));
}

/** Those of the content, with the other's at fields that are taken. Devices look at the last one: it stays the last. */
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
