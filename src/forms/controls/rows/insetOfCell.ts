/** The inset by which a layer in an item of a CSS grid reaches out to the edges of the item's cell. */
export function insetOfCell(item: HTMLElement): string | undefined {
  const grid = item.parentElement;
  if (!grid) return undefined;
  const { gridTemplateRows, gridTemplateColumns, paddingTop, paddingLeft } = getComputedStyle(grid);
  const origin = item.offsetParent === grid ? { offsetTop: 0, offsetLeft: 0 } : grid;
  const y = item.offsetTop - origin.offsetTop - Number.parseFloat(paddingTop);
  const x = item.offsetLeft - origin.offsetLeft - Number.parseFloat(paddingLeft);
  const [top, bottom] = roomAround(gridTemplateRows, y, y + item.offsetHeight);
  const [left, right] = roomAround(gridTemplateColumns, x, x + item.offsetWidth);
  return [top, right, bottom, left].map((room) => `${-room}px`).join(" ");
}

/** What the tracks under an item leave free before and after it. Offsets are rounded, so a pixel counts as nothing. */
function roomAround(tracks: string, start: number, end: number): [before: number, after: number] {
  const edges = [0];
  for (const size of tracks.split(" ")) edges.push(edges[edges.length - 1] + Number.parseFloat(size));
  const before = edges.findLast((edge) => edge <= start + 1) ?? start;
  const after = edges.find((edge) => edge >= end - 1) ?? end;
  return [start - before, after - end];
}
