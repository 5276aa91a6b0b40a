/** Widths that fit into the room, as far as columns give way: each by its share of what all of them can give. */
export function squeezeWidths(
  widths: readonly number[],
  least: readonly (number | undefined)[],
  room: number,
): readonly number[] {
  const missing = widths.reduce((sum, width) => sum + width, 0) - room;
  const spare = widths.map((width, place) => Math.max(0, width - (least[place] ?? width)));
  const all = spare.reduce((sum, width) => sum + width, 0);
  if (room <= 0 || missing <= 0 || all === 0) return widths;
  const share = Math.min(1, missing / all);
  let rest = 0; // what rounding has left so far: the last column ends where the room does
  return widths.map((width, place) => {
    const exact = width - spare[place] * share + rest;
    rest = exact - Math.round(exact);
    return Math.round(exact);
  });
}
