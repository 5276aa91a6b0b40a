import type { User } from "../records/records.ts";
import type { Store } from "../store/openStore.ts";
import { tenantsOf } from "./profileOf.ts";

/**
 * Whom somebody can mean who signs in with this name, the likeliest first. Administrators can enter any address, so several
 * companies can have an account for it. One of a closed company counts only where there is no other.
 */
export function accountsNamed(store: Store, userName: string): User[] {
  const named = allNamed(store, userName).filter(({ del }) => !del);
  const open = named.filter((user) => isOpen(store, user));
  return (open.length ? open : named).sort((one, other) => claimOf(other) - claimOf(one));
}

/** Those beside whom a company can't add another user of this name: a colleague, also a deleted one, or whoever owns it. */
export function holdersOf(store: Store, userName: string, tenantId: string): User[] {
  return allNamed(store, userName).filter(
    (user) => user.tenantId === tenantId || (!user.del && isOwnName(user) && isOpen(store, user)),
  );
}

/** The account that the user of another one has elsewhere by now, so that it is too late to begin with that. */
export function accountInstead(
  store: Store,
  { userId, userName, tenantId, ownAddress }: User,
): User | undefined {
  if (ownAddress) return undefined;
  return holdersOf(store, userName, tenantId).find((user) => user.userId !== userId);
}

/** Only its user can show that an address is their own: by a mail that was read there, or by signing in with Microsoft. */
function isOwnName({ userName, ownAddress }: User): boolean {
  return ownAddress?.toLowerCase() === userName.toLowerCase();
}

function isOpen(store: Store, user: User): boolean {
  return tenantsOf(user, store).length > 0;
}

function claimOf(user: User): number {
  if (user.ownAddress) return isOwnName(user) ? 3 : 0;
  return user.usesAD ? 2 : 1; // the others begin by following a mail
}

function allNamed(store: Store, userName: string): User[] {
  const name = userName.trim().toLowerCase();
  return store.users.where((user) => user.userName.toLowerCase() === name);
}
