import { clock } from "../../src/base/dates/clock.ts";
import { FormAccess } from "../forms/FormAccess.ts";
import { FormWriter } from "../forms/FormWriter.ts";
import type { Tenant, User } from "../records/records.ts";
import { Caller } from "../session/Caller.ts";
import type { Store } from "../store/openStore.ts";

/** Writes example documents in a user's name, as if at the given time. */
export function writerFor(store: Store, tenant: Tenant, user: User, time = clock.now()): FormWriter {
  return new FormWriter(new FormAccess(store, Caller.of(store, user, tenant)), () => time);
}
