import type { Store } from "../store/openStore.ts";
import type { User } from "../store/records.ts";

/** Whether an account is in use. */
export function hasSignedIn({ passwords }: Store, { userId, lastLogin }: User): boolean {
  return Boolean(lastLogin || passwords.get(userId));
}

/**
 * Whether the sign-in name is the user's own: they have read a mail there. Until then it keeps no other company from making
 * an account for the same address: administrators can enter any.
 */
function isOwnName(store: Store, user: User): boolean {
  const { address = user.userName } = store.passwords.get(user.userId) ?? {};
  return hasSignedIn(store, user) && address.toLowerCase() === user.userName.toLowerCase();
}

/** Several companies can have made an account for one address. The one whose user reads its mail first counts from then on. */
function accountsNamed(store: Store, userName: string): User[] {
  const name = userName.trim().toLowerCase();
  return store.users.where((user) => user.userName.toLowerCase() === name);
}

/** Whom somebody means who signs in with this name. */
export function userNamed(store: Store, userName: string): User | undefined {
  const users = accountsNamed(store, userName).filter(({ del }) => !del);
  return (
    users.find((user) => isOwnName(store, user)) ??
    users.find((user) => hasSignedIn(store, user)) ??
    // Invitations by others don't lead astray whoever signs in with Microsoft for the first time.
    users.find(({ usesAD }) => usesAD) ??
    users.at(-1)
  );
}

/** Those on whose account a company can't make another one of this name: a colleague, also a deleted one, or somebody who uses theirs. */
export function holdersOf(store: Store, userName: string, tenantId: string): User[] {
  return accountsNamed(store, userName).filter(
    (user) => user.tenantId === tenantId || (!user.del && isOwnName(store, user)),
  );
}
