import dayjs from "dayjs";
import { clock } from "../../base/dates/clock";
import { present } from "../../base/records/checks";
import { derived, flag, int, number, text } from "../../base/records/fields";
import type { RestStorage } from "../../base/records/RestStorage";
import { record } from "../../base/records/record";
import { universaldate } from "../../base/records/universaldate";
import { apiStorage } from "../apiStorage";

interface Billing {
  billingStart: Date | null;
  billingPeriodMonths: number;
}

/** A company that uses Vexo, as those see it who look after all of them. */
export class ServiceTenant extends record(
  {
    clientId: text(),
    name: text(undefined, { checks: [present()] }),
    shortName: text(),
    address: text(),
    country: text(),
    category: text(undefined, { checks: [present()] }),
    disabled: flag(),
    /** Its people were invited, and none of them has come yet. */
    isAwaited: flag(),
    isStandaloneCustomer: flag(),
    billingStart: universaldate(),
    billingPeriodMonths: int(12),
    partnerBillingBlockSize: number(),
    billedReadWriteUsers: number(),
    billedReadOnlyUsers: number(),
    fixedPayment: flag(),
    readWriteUserCount: number(),
    readOnlyUserCount: number(),
    unbilled: flag(),
    /** An ISO 8601 time. */
    nextBillingDate: derived(nextBillingDate),
  },
  { id: "clientId" },
) {
  static storage(): RestStorage<ServiceTenant> {
    return apiStorage("admin/client/", { timeout: 230_000 });
  }
}

/** Counted from the start, so that billing on the 31st comes back to it after a shorter month. */
function nextBillingDate({ billingStart, billingPeriodMonths: period }: Billing): string | undefined {
  if (!billingStart || !Number.isInteger(period) || period < 1) return undefined;
  const now = dayjs(clock.now());
  const start = dayjs(billingStart);
  const months = (now.year() - start.year()) * 12 + now.month() - start.month();
  const periodsOver = Math.max(0, Math.floor(months / period));
  // The first is in this month at the latest, the second in a later one.
  const dates = [periodsOver, periodsOver + 1].map((periods) => start.add(periods * period, "month"));
  return dates.find((date) => !date.isBefore(now))?.toISOString();
}
