export interface Size {
  width: number;
  height: number;
}

/**
 * A size that keeps its proportions and fits into the given one; it is only ever reduced, and 0 sets no limit.
 * To cover, it takes the smallest size that fills the given one, also by growing.
 */
export function scale(
  width: number,
  height: number,
  maxWidth: number,
  maxHeight: number,
  cover = false,
): Size {
  const toWidth = (size: Size): Size => ({
    width: maxWidth,
    height: Math.round((size.height * maxWidth) / size.width),
  });
  const toHeight = (size: Size): Size => ({
    width: Math.round((size.width * maxHeight) / size.height),
    height: maxHeight,
  });

  let size = { width, height };
  if (cover) return maxWidth / maxHeight > width / height ? toWidth(size) : toHeight(size);
  if (maxWidth && size.width > maxWidth) size = toWidth(size);
  if (maxHeight && size.height > maxHeight) size = toHeight(size);
  return size;
}
