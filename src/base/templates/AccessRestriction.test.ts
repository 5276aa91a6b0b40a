/*
 * Pins down how overlapping key restrictions, the key list and the default level combine for one
 * restriction.
 */
import { expect, test } from "vitest";
import { HIDDEN, LOCKED, OPEN, restrictionLevel } from "./AccessRestriction";

test("the first restriction of a field, or of what lies around it, counts", () => {
  const restriction = {
    isBlacklist: true,
    keys: ["locked"],
    defaultKeyRestrictionType: HIDDEN,
    keyRestrictions: [
      { key: "items.qty", type: LOCKED },
      { key: "items", type: OPEN },
      { key: "items.price", type: LOCKED },
      { key: "notes.", type: "1" },
      { key: "locked", type: HIDDEN },
    ],
  };
  // "items.price" matches entries 1 and 2, and the lower place wins: OPEN. "items-total" is one
  // undivided part, so "items" doesn't cover it and the default applies.
  const names = ["items", "items.qty", "items.price", "items-total", "notes", "notes.a", "locked", "other"];
  const levels = names.map((name) => restrictionLevel(restriction, name));
  expect(levels).toEqual([OPEN, LOCKED, OPEN, HIDDEN, HIDDEN, LOCKED, LOCKED, HIDDEN]);
});
