import type { Store } from "../store/openStore.ts";

/** Who a user is, for people. */
export function describeUser(store: Store, userId: string | undefined): string {
  const user = store.users.get(userId ?? "");
  return user ? `${user.name} <${user.email}>` : "Unknown user";
}
