import { clock } from "../../src/base/dates/clock.ts";
import type { Template } from "./Template.ts";

/** The present time, later than the template's last change in any case: devices fetch what is newer than theirs. */
export function nextChange(old?: Template): string {
  return new Date(Math.max(clock.now(), old ? Date.parse(old.lastChange) + 1 : 0)).toISOString();
}
