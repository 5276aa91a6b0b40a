import { memoize } from "../values/memoize";

/** Whose clock shows moments: that of this device, unless a server works for somebody in another time zone. */
export const reader: { timeZone?: string } = {};

const DAY = 86_400_000;

/** What tells the time in a zone; nothing where there is no zone of that name. */
const clocks = memoize((timeZone) => {
  try {
    // The Swedish way to write dates is that of ISO 8601.
    return new Intl.DateTimeFormat("sv", { timeZone, dateStyle: "short", timeStyle: "medium" });
  } catch {
    return null;
  }
}, 1000);

/** In it, the page tells the server where its user is. */
export const TIME_ZONE_COOKIE = "vexo-time-zone";

/** The time zone with this name, as it is usually spelled. */
export function timeZoneCalled(name = ""): string | undefined {
  return name ? clocks(name)?.resolvedOptions().timeZone : undefined;
}

/** The time zone of this device, as "Europe/Oslo". */
export function ownTimeZone(): string {
  return new Intl.DateTimeFormat().resolvedOptions().timeZone;
}

/** The moment at which a clock in the time zone shows "2026-03-01T23:30". As devices do, it takes the first of two. */
export function momentOf(wallTime: string, { timeZone } = reader): number {
  if (!timeZone || !clocks(timeZone)) return Date.parse(wallTime);
  const wanted = Date.parse(`${wallTime}Z`);
  const offsetAt = (moment: number) => {
    const shown = clocks(timeZone)?.format(moment).replace(" ", "T");
    return Date.parse(`${shown}Z`) - Math.floor(moment / 1000) * 1000;
  };
  // Clocks that are put forward never show some times: those go by the offset before.
  const [before, after] = [wanted - DAY, wanted + DAY].map((moment) => wanted - offsetAt(moment));
  const isShown = (moment: number) => moment + offsetAt(moment) === wanted;
  return isShown(before) || !isShown(after) ? before : after;
}

/** The day and time that a clock in the time zone shows at a moment: as a date which has them here. */
export function clockTime(moment: Date | number, timeZone = reader.timeZone): Date {
  const date = new Date(moment);
  const clock = timeZone && !Number.isNaN(date.getTime()) ? clocks(timeZone) : null;
  return clock ? new Date(clock.format(date).replace(" ", "T")) : date;
}
