import { clock } from "../../src/base/dates/clock.ts";
import { formatDate } from "../../src/base/dates/formatDate.ts";
import { clockTime, reader } from "../../src/base/dates/timeZone.ts";
import { Refusal } from "../base/Refusal.ts";
import type { Session, Tenant, User } from "../records/records.ts";
import type { Store } from "../store/openStore.ts";

/** What reaches a thread of a caller that is sent to it. */
export type SentCaller = Pick<Caller, "session" | "user" | "tenant" | "roleIds" | "timeZone">;

/** Who sends a request, and for which tenant. */
export class Caller {
  #today: string | undefined;

  constructor(
    readonly session: Session,
    readonly user: User,
    readonly tenant: Tenant,
    /** The user's roles, and those of partners that they are copies of: partners name their own ones. */
    readonly roleIds: string[],
    /** Where the user is. */
    readonly timeZone = user.timeZone,
  ) {}

  /** Without a session for somebody who has sent no request, to find out what they may do. */
  static of(
    { roles }: Pick<Store, "roles">,
    user: User,
    tenant: Tenant,
    session?: Partial<Session>,
    timeZone?: string,
  ): Caller {
    const none = { sessionId: "", userId: user.userId, tenantId: tenant.tenantId, expiry: 0 };
    const originIds = user.userRoleIds.flatMap((roleId) => roles.get(roleId)?.syncInjectOriginId ?? []);
    return new Caller({ ...none, ...session }, user, tenant, [...user.userRoleIds, ...originIds], timeZone);
  }

  /** In whose name a thread works. */
  static from({ session, user, tenant, roleIds, timeZone }: SentCaller): Caller {
    return new Caller(session, user, tenant, roleIds, timeZone);
  }

  /** The user's day, as "2026-03-01". */
  get today(): string {
    this.#today ??= this.dayOf(clock.now());
    return this.#today;
  }

  dayOf(time: number): string {
    return formatDate(clockTime(time, this.timeZone), "Y-m-d");
  }

  /** Works something out with the days and times that the user's own device would tell. */
  byOwnClock<Result>(work: () => Result): Result {
    const before = reader.timeZone;
    reader.timeZone = this.timeZone;
    try {
      return work();
    } finally {
      reader.timeZone = before;
    }
  }

  get userId(): string {
    return this.user.userId;
  }

  get tenantId(): string {
    return this.tenant.tenantId;
  }

  /** An administrator may do what any other role may. */
  has(...roles: string[]): boolean {
    return ["Admin", ...roles].some((role) => this.user.roles.includes(role));
  }

  mustHave(...roles: string[]): void {
    if (!this.has(...roles)) throw new Refusal(403, "Your roles don't allow this.");
  }

  mustServe(): void {
    if (!this.user.serviceLevel) throw new Refusal(403, "Only customer service can do this.");
  }
}
