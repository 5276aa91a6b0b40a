/*
 * Checks, in a zone behind UTC, which calendar day each kind of date field gives.
 */
import { afterEach, expect, test } from "vitest";
import { loaded } from "../../base/records/records";
import { ManagePartner } from "./ManagePartner";

const zone = process.env.TZ;
afterEach(() => {
  process.env.TZ = zone;
});

test("a partner has connected on the user's day; its billing starts on the same one everywhere", () => {
  process.env.TZ = "America/New_York";
  // By New York time the first is 20:30 on March 1, the second 20:00 on March 31.
  const [connectedAt, billingStart] = ["2026-03-02T01:30:00Z", "2026-04-01T00:00:00Z"];
  const partner = loaded(ManagePartner, { connectedAt, billingStart });
  expect([partner.connectedAt?.getDate(), partner.billingStart?.getDate()]).toEqual([1, 1]);
});
