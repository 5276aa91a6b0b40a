import { clamp } from "../../../base/numbers/clamp";

/** A photo as the template and the camera made it. */
interface Photo {
  /** The height that it is to be shown in. */
  height: number;
  naturalWidth: number;
  naturalHeight: number;
}

/**
 * How many columns each photo of an album takes, so that it gets its height: no more than are left in its line.
 * A row without a photo takes one.
 */
export function albumSpans(
  photos: readonly (Photo | undefined)[],
  columns: number,
  columnWidth: number,
): number[] {
  let used = 0;
  return photos.map((photo) => {
    const width = photo ? (photo.height * photo.naturalWidth) / photo.naturalHeight : 0;
    const span = clamp(Math.ceil(width / columnWidth), 1, columns - used);
    used = (used + span) % columns;
    return span;
  });
}
