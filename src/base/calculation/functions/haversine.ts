/*
 * Applies the haversine formula to two positions given as text, in decimal degrees or in degrees,
 * minutes and seconds, and rounds to whole metres. Anything but two texts of at least two parts
 * each gives null.
 */
import { DMS2DD } from "../../numbers/coordinates";
import type { Value } from "../values";

const EARTH_RADIUS = 6_371_000;
/**
 * A comma separates only with a space behind it: "52.5,13.4" stays one part and is no position.
 */
const BETWEEN_PARTS = /,+ | /;
const DEGREE_SIGNS = /[°'"]/;

/** The distance in metres between two positions, each written as latitude and longitude. */
export function haversine(from: Value, to: Value): Value {
  if (typeof from !== "string" || typeof to !== "string") return null;
  const start = readPosition(from);
  const end = readPosition(to);
  if (!start || !end) return null;

  const [latitude1, longitude1] = start.map(toRadians);
  const [latitude2, longitude2] = end.map(toRadians);
  const half =
    Math.sin((latitude2 - latitude1) / 2) ** 2 +
    Math.cos(latitude1) * Math.cos(latitude2) * Math.sin((longitude2 - longitude1) / 2) ** 2;
  // Rounding could lift the root just above 1 for opposite points, where asin gives NaN.
  return Math.round(2 * Math.asin(Math.min(1, Math.sqrt(half))) * EARTH_RADIUS);
}

function readPosition(text: string): number[] | null {
  const parts = text.split(BETWEEN_PARTS);
  if (parts.length < 2) return null;
  // The latitude's last letter decides how both parts are read.
  const read = /[NSEW]$/.test(parts[0]) ? readDegrees : Number.parseFloat;
  return parts.slice(0, 2).map((part) => read(part));
}

function readDegrees(text: string): number {
  const [degrees, minutes, seconds, hemisphere] = text.split(DEGREE_SIGNS);
  return DMS2DD(degrees, minutes, seconds, hemisphere);
}

function toRadians(degrees: number): number {
  return (degrees * Math.PI) / 180;
}
