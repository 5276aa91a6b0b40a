import { clock } from "../../src/base/dates/clock.ts";

/**
 * The present time, later than the one given in any case, also when the server's clock was set back: by it, devices tell that
 * something has changed.
 */
export function laterThan(time: string | undefined, now = clock.now()): string {
  return new Date(Math.max(now, time ? Date.parse(time) + 1 : 0)).toISOString();
}
