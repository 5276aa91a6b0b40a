import type { CSSProperties } from "react";
import { type Size, scale } from "../../../base/numbers/scale";
import { usualSize } from "../../../base/templates/fieldMedia";
import { boxStyle } from "../../../ui/components/boxStyle";
import type { MediaField } from "./MediaField";

/**
 * The place and size of a field on its page: the size that the template gives, or as much of it as the picture fills.
 * Where the page is narrower, it shrinks with its proportions.
 */
export function mediaStyle(field: MediaField): CSSProperties {
  const { width, height } = sizeOnPage(field);
  const style = { maxWidth: "100%", ...boxStyle(field), aspectRatio: `${width} / ${height}` };
  // A share of the page, or of its line.
  if (field.get("flex") || isShare(field.width)) return style;
  return isShare(field.height) ? { ...style, width: undefined } : { ...style, width, height: undefined };
}

function isShare(size: unknown): boolean {
  return Number.isNaN(Number(size ?? 0));
}

/** In pixels, where the page has room for it. */
export function sizeOnPage({ width, height, naturalSize }: MediaField): Size {
  const most = { width: Number(width) || 0, height: Number(height) || 0 };
  if (!naturalSize && most.width && most.height) return most;
  const size = naturalSize ?? usualSize;
  return scale(size.width, size.height, most.width, most.height);
}
