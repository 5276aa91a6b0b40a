import { Caller } from "../session/Caller.ts";
import type { Store } from "../store/openStore.ts";
import { FormAccess } from "./FormAccess.ts";
import { FormWriter } from "./FormWriter.ts";
import { follow } from "./updateFollowers.ts";

/** Goes on where a stop of the server has kept documents from following others. */
export function resumeFollowing(store: Store): void {
  for (const change of store.originChanges.all()) {
    const [user, tenant] = [store.users.get(change.userId), store.tenants.get(change.tenantId)];
    if (user && tenant)
      follow(new FormWriter(new FormAccess(store, Caller.of(store, user, tenant))), [change], 0);
    else store.originChanges.remove(change.changeId);
  }
}
