/** Places and sizes of components in the designer are multiples of it, in pixels. */
export const DESIGN_STEP = 10;

/** Components move in finer steps while Ctrl or Meta is held. */
export function moveStep({ ctrlKey, metaKey }: Pick<MouseEvent, "ctrlKey" | "metaKey">): number {
  return ctrlKey || metaKey ? DESIGN_STEP / 2 : DESIGN_STEP;
}

export function snapToGrid(length: number, step = DESIGN_STEP): number {
  return Math.max(0, Math.round(length / step) * step);
}
