interface Sized {
  readonly width: number;
  readonly flex: number;
  limit(width: number): number;
}

/** The width of each column when those with a share divide what the others leave. */
export function shareWidths(columns: readonly Sized[], room: number): number[] {
  const widths = columns.map(({ width }) => width);
  const open = new Set([...columns.keys()].filter((index) => columns[index].flex > 0));
  while (open.size) {
    const fixed = widths.reduce((sum, width, index) => (open.has(index) ? sum : sum + width), 0);
    const shares = [...open].reduce((sum, index) => sum + columns[index].flex, 0);
    const free = Math.max(0, room - fixed);
    const wished = [...open].map((index) => ({ index, width: (free * columns[index].flex) / shares }));
    const limited = wished.filter(({ index, width }) => isLimited(columns[index], width));
    // A column at its limit leaves the others more or less to share.
    let rest = 0; // what rounding has left so far: the last column ends where the room does
    for (const { index, width } of limited.length ? limited : wished) {
      widths[index] = columns[index].limit(width + rest);
      if (!limited.length) rest += width - widths[index];
      open.delete(index);
    }
  }
  return widths;
}

function isLimited(column: Sized, width: number): boolean {
  return Math.abs(column.limit(width) - width) > 1;
}
