import { randomBytes } from "node:crypto";
import { clock } from "../../src/base/dates/clock.ts";

/** An id of 24 hex digits; the first eight are the second of its making. */
export function newId(): string {
  const seconds = Math.floor(clock.now() / 1000);
  return seconds.toString(16).padStart(8, "0") + randomBytes(8).toString("hex");
}
