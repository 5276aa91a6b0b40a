import { Account } from "./Account";

/** Who works for which company on this device, signed in or not. */
export function presentOwner(): string {
  const user = Account.getUser();
  return [user?.userId, user?.tenantId, user?.partnerId].join();
}
