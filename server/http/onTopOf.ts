import { applyChanges } from "../../src/base/values/applyChange.ts";
import { isObject } from "../../src/base/values/isObject.ts";
import { isSameData } from "../../src/base/values/isSameData.ts";
import { withoutLocalFlags } from "./withoutLocalFlags.ts";

/**
 * What a client has changed of a record, on top of what others have stored since it loaded the record. A client that
 * doesn't say what it has changed means all that it sends, and so does one whose new record isn't stored yet.
 */
export function onTopOf<Sent extends object>(stored: object | undefined, sent: Sent): Sent {
  const { changedFrom, takenBack, ...record } = sent as Sent & { changedFrom?: unknown; takenBack?: object };
  if (!stored || !isObject(changedFrom)) return sent;
  const given = Object.entries(takenBack ?? {}).map(([name, values]) => [name, [values].flat()]);
  return applyChanges(stored, record as Sent, changedFrom, Object.fromEntries(given));
}

/** The record as a client had loaded it, before its user changed it. */
export function loadedBy<Sent extends object>(sent: Sent): Sent {
  const { changedFrom, ...record } = sent as Sent & { changedFrom?: unknown };
  return { ...record, ...Object(changedFrom) };
}

/** Whether the user has changed a new record since the client first sent it: that answer was lost. */
export function isCorrected(sent: object): boolean {
  return !isSameData(withoutLocalFlags(sent), withoutLocalFlags(loadedBy(sent)));
}
