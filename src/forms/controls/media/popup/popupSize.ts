import type { Size } from "../../../../base/numbers/scale";
import type { MediaField } from "../MediaField";
import { sizeOnPage } from "../mediaStyle";

/** How large a picture is for its window. While there is none, its field's proportions fill the screen. */
export function popupSize(field: MediaField): Size {
  return field.naturalSize ?? tenfold(sizeOnPage(field));
}

/** A picture can be enlarged to twice its own size. */
export function zoomLimit(field: MediaField): (fitted: Size) => number {
  return ({ width }) => (field.naturalWidth ? (2 * field.naturalWidth) / width : Number.POSITIVE_INFINITY);
}

/** Larger than any screen, so that it is reduced to fit. */
export function tenfold({ width, height }: Size): Size {
  return { width: 10 * width, height: 10 * height };
}
