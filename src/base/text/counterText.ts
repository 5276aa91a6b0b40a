/** As templates set it. */
interface CounterLook {
  prefix?: unknown;
  suffix?: unknown;
  /** What the first row shows. */
  startCount?: unknown;
  /** Shows the numbers of the rows around it, too: "1.5". */
  fullPath?: unknown;
}

/** The number of a repeated row as people count, by the row's path: "rooms.0.walls.4." has the number 5. */
export function counterText(rowPath: string, look: CounterLook): string {
  const { prefix, suffix, startCount, fullPath } = look;
  // The path holds keys and rows in turn.
  const rows = rowPath.split(".").filter((_, place) => place % 2 === 1);
  const first = (level: number) => (level === rows.length - 1 ? Number(startCount ?? 1) : 1);
  const numbers = rows.map((row, level) => Number(row) + first(level));
  const shown = fullPath ? numbers.join(".") : String(numbers.at(-1) ?? "Not valid");
  return `${prefix ?? ""}${shown}${suffix ?? ""}`;
}
