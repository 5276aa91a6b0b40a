/*
 * Tests the records for companies and their first users: the next billing date against a fixed
 * clock, the trimming and checks of an invitation, and the difference between an empty and a
 * half-filled user row.
 */
import { afterEach, expect, test } from "vitest";
import { ManualClock, setClock } from "../../base/dates/clock";
import { CreateTenant } from "./CreateTenant";
import { CreateTenantUser } from "./CreateTenantUser";
import { ServiceTenant } from "./ServiceTenant";

afterEach(() => setClock());

// Today is 15 March 2024. From 31 December, 3 months have begun, so one period of 2 is over: the
// candidates are 29 February, which is past, and 30 April. A date equal to now still counts as
// next.
test.each([
  [new Date(2024, 0, 10), 1, new Date(2024, 3, 10)],
  [new Date(2024, 0, 10), 12, new Date(2025, 0, 10)],
  [new Date(2023, 11, 31), 2, new Date(2024, 3, 30)],
  [new Date(2024, 5, 1), 1, new Date(2024, 5, 1)],
  [new Date(2024, 2, 15), 1, new Date(2024, 2, 15)],
  [new Date(2024, 0, 10), 0, undefined],
  [null, 12, undefined],
])(
  "billing from %s every %s months comes next on %s",
  (billingStart, billingPeriodMonths, next, now?: Date) => {
    // Set before the record is made, because the billing date depends on the clock.
    setClock(new ManualClock((now ?? new Date(2024, 2, 15)).getTime()));
    const tenant = new ServiceTenant({ billingStart, billingPeriodMonths });
    expect(tenant.nextBillingDate).toBe(next?.toISOString());
  },
);

test("the texts of an invitation go out trimmed, with what else was noted of it", () => {
  const tenant = new CreateTenant({ name: " Nordic Fish ", country: "NO" });
  // No declared field has this name, so it goes out only because the record keeps undeclared
  // values.
  tenant.setByName({ chatPermission: "none" });
  expect(tenant.toStored()).toMatchObject({ name: "Nordic Fish", phone: "", chatPermission: "none" });
  expect(Object.keys(tenant.errors)).toEqual(["shortName", "category"]);
});

test("an empty row of users counts for nothing, a half one is wrong", () => {
  expect(new CreateTenantUser().isEmpty).toBe(true);
  const half = new CreateTenantUser({ email: "a@b.example", name: "Ann" });
  expect([half.isEmpty, half.errors]).toEqual([false, { roles: "Must be at least one" }]);
});
