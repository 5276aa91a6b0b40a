import { regex } from "../text/strings";

/** Longitude, then latitude: the order of every list of coordinates. */
export type Coordinates = [longitude: number, latitude: number];

const ACCURACY = /\s*\(\s*\d+(?:\.\d+)?\s*m\s*\)\s*$/i;
const DMS_SIGNS = /[°'"]/;

/** Degrees, minutes, seconds and a letter as decimal degrees. */
export function DMS2DD(
  degrees: number | string,
  minutes: number | string,
  seconds: number | string,
  hemisphere: string,
): number {
  const value = Number(degrees) + Number(minutes) / 60 + Number(seconds) / 3600;
  return hemisphere === "S" || hemisphere === "W" ? -value : value;
}

/** Decimal degrees as text: 47.5 as a latitude gives 47°30'00.0"N. */
export function DD2DMS(value: number, isLatitude: boolean): string {
  const tenths = Math.round(Math.abs(value) * 36_000);
  const degrees = Math.floor(tenths / 36_000);
  const minutes = Math.floor((tenths % 36_000) / 600);
  const seconds = (tenths % 600) / 10;
  const [positive, negative] = isLatitude ? "NS" : "EW";
  const hemisphere = value < 0 ? negative : positive;
  return `${degrees}°${String(minutes).padStart(2, "0")}'${seconds.toFixed(1).padStart(4, "0")}"${hemisphere}`;
}

/**
 * Reads latitude and longitude, decimal or in degrees, minutes and seconds; null when the text is neither.
 * An accuracy after them, as in "(12m)", doesn't count.
 */
export function convertStringToReverseDD(text: unknown): Coordinates | null {
  if (typeof text !== "string") return null;
  const parts = splitCoordinates(withoutAccuracy(text));
  if (parts.length !== 2) return null;

  const [latitude, longitude] = parts;
  if (regex.latitudeDMS.test(latitude) && regex.longitudeDMS.test(longitude)) {
    const decimal = [readDMS(longitude), readDMS(latitude)];
    return isPair(decimal) ? decimal : null;
  }
  const decimal = [longitude, latitude].map((part) => (part ? Number(part) : Number.NaN));
  return isPair(decimal) ? decimal : null;
}

/** Leaves out what a device adds to a place: how accurate it is, as in "(12m)". */
export function withoutAccuracy(text: string): string {
  return text.replace(ACCURACY, "").trim();
}

/** The parts of a text that names a place, in brackets or not. */
export function splitCoordinates(text: string): string[] {
  const plain = text.replace("(", "").replace(")", "").trim();
  return plain.split(plain.includes(",") ? "," : /\s+/).map((part) => part.trim());
}

function readDMS(text: string): number {
  const pieces = text.toUpperCase().split(DMS_SIGNS);
  if (pieces.length !== 4) return Number.NaN;
  const [degrees, minutes, seconds, hemisphere] = pieces;
  return DMS2DD(degrees, minutes, seconds, hemisphere);
}

function isPair(numbers: number[]): numbers is Coordinates {
  return numbers.length === 2 && numbers.every(Number.isFinite);
}
