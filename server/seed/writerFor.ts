import { clock } from "../../src/base/dates/clock.ts";
import { FormAccess } from "../forms/FormAccess.ts";
import { FormWriter } from "../forms/FormWriter.ts";
import type { User } from "../records/records.ts";
import { Caller } from "../session/Caller.ts";
import type { Store } from "../store/openStore.ts";

/** Writes example documents in a user's name, as if at the given time. */
export function writerFor(store: Store, user: User, time = clock.now()): FormWriter {
  return new FormWriter(
    new FormAccess(store, Caller.of(store, user, store.tenants.get(user.tenantId)!)),
    () => time,
  );
}
