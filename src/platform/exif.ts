/** Where a photo was taken, as its camera wrote it: degrees, minutes and seconds, and the letter of the hemisphere. */
export interface PositionTags {
  GPSLatitude?: number[];
  GPSLatitudeRef?: string;
  GPSLongitude?: number[];
  GPSLongitudeRef?: string;
}

/** One object for all photos: the reader keeps for good what it makes of each that it is given. */
const options = { pick: ["GPSLatitude", "GPSLatitudeRef", "GPSLongitude", "GPSLongitudeRef"] };

/**
 * The tags of a photo, none when it has no position, or nothing when it can't be read.
 * Loads the reader with the first call, and fails only when that fails.
 */
export async function readPositionTags(
  image: string | Blob | HTMLImageElement,
): Promise<PositionTags | undefined> {
  const { parse } = await import("exifr");
  try {
    const found: PositionTags | undefined = await parse(image, options);
    return found ?? {};
  } catch {
    return undefined;
  }
}
