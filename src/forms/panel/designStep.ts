/** Places and sizes of components in the designer are multiples of it, in pixels. */
export const designStep = 10;
