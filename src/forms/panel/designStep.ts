/** Places and sizes of components in the designer are multiples of it, in pixels. */
export const designStep = 10;

/** Components move in finer steps while Ctrl or Meta is held. */
export function moveStep({ ctrlKey, metaKey }: Pick<MouseEvent, "ctrlKey" | "metaKey">): number {
  return ctrlKey || metaKey ? designStep / 2 : designStep;
}

export function snapToGrid(length: number, step = designStep): number {
  return Math.max(0, Math.round(length / step) * step);
}
