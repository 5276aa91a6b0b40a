import type { CSSProperties } from "react";
import { type Size, scale } from "../../../base/scale";
import { boxStyle } from "../../../ui/components/boxStyle";
import type { MediaField } from "./MediaField";

/**
 * The place and size of a field on its page: the size that the template gives, or as much of it as the picture fills.
 * Where the page is narrower, it shrinks with its proportions.
 */
export function mediaStyle(field: MediaField): CSSProperties {
  const style = boxStyle(field);
  const given = givenSize(field);
  if (!given || field.get("flex")) return style;
  const { naturalSize } = field;
  const { width, height } = naturalSize
    ? scale(naturalSize.width, naturalSize.height, given.width, given.height)
    : given;
  return { maxWidth: "100%", ...style, width, height: undefined, aspectRatio: `${width} / ${height}` };
}

/** The size that the template gives, where both sides are in pixels. */
export function givenSize({ width, height }: MediaField): Size | undefined {
  const size = { width: Number(width), height: Number(height) };
  return size.width > 0 && size.height > 0 ? size : undefined;
}
