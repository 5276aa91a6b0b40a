import type { Store } from "../store/openStore.ts";
import type { User } from "../store/records.ts";

/** Whether an account is in use. Until then it keeps no other company from making one for the same address. */
export function hasSignedIn({ passwords }: Store, { userId, lastLogin }: User): boolean {
  return Boolean(lastLogin || passwords.get(userId));
}

/** Several companies can have made an account for one address. The one that is used first counts from then on. */
function accountsNamed(store: Store, userName: string): User[] {
  const name = userName.trim().toLowerCase();
  return store.users.where((user) => user.userName.toLowerCase() === name);
}

/** Whom somebody means who signs in with this name. */
export function userNamed(store: Store, userName: string): User | undefined {
  const users = accountsNamed(store, userName).filter(({ del }) => !del);
  // Invitations by others don't lead astray whoever signs in with Microsoft for the first time.
  return users.find((user) => hasSignedIn(store, user)) ?? users.find(({ usesAD }) => usesAD) ?? users.at(-1);
}

/** Those on whose account a company can't make another one of this name: a colleague, also a deleted one, or somebody who uses theirs. */
export function holdersOf(store: Store, userName: string, tenantId: string): User[] {
  return accountsNamed(store, userName).filter(
    (user) => user.tenantId === tenantId || (!user.del && hasSignedIn(store, user)),
  );
}
