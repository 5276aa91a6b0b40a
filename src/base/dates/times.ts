import { counted } from "../text/counted";
import { clock } from "./clock";

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** The present time as ISO 8601 text in UTC. */
export function timestamp(): string {
  return new Date(clock.now()).toISOString();
}

/** How long ago something was, as in "7 minutes ago". */
export function humanReadableDateDiff(milliseconds: number): string {
  if (milliseconds < 5 * MINUTE) return "now";
  if (milliseconds < HOUR) return ago(milliseconds / MINUTE, "minute");
  if (milliseconds < DAY) return ago(milliseconds / HOUR, "hour");
  if (milliseconds < 365 * DAY) return ago(milliseconds / DAY, "day");
  return ago(Math.max(1, milliseconds / DAY / 365.25), "year");
}

function ago(amount: number, unit: string): string {
  return `${counted(Math.floor(amount), unit)} ago`;
}
