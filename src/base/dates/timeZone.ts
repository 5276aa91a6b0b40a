import { memoize } from "../values/memoize";

/** Whose clock shows moments: that of this device, unless a server works for somebody in another time zone. */
export const reader: { timeZone?: string } = {};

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

/** The day and time that a clock in the time zone shows at a moment: as a date which has them here. */
export function clockTime(moment: Date | number, timeZone = reader.timeZone): Date {
  const date = new Date(moment);
  const clock = timeZone && !Number.isNaN(date.getTime()) ? clocks(timeZone) : null;
  return clock ? new Date(clock.format(date).replace(" ", "T")) : date;
}
