import type { FormContent } from "./Form.ts";
import type { RestrictedValues } from "./RestrictedValues.ts";

/** As a device sent it: nothing about it is certain. */
type Marker = { key?: unknown; location?: { coordinates?: unknown } } | null;

/** The places where a document was made, each once, for the map. That of a hidden field stays hidden. */
export function locationOf(
  { locationMarkers }: FormContent,
  restriction: Pick<RestrictedValues, "isOutOfSight">,
) {
  const markers: Marker[] = Array.isArray(locationMarkers) ? locationMarkers : [];
  const pairs = markers
    .filter((marker) => typeof marker?.key !== "string" || !restriction.isOutOfSight(marker.key))
    .map((marker) => marker?.location?.coordinates)
    .filter((pair) => Array.isArray(pair) && pair.length === 2 && pair.every(Number.isFinite));
  const coordinates = [...new Map(pairs.map((pair) => [String(pair), pair])).values()];
  return coordinates.length ? { coordinates } : undefined;
}
