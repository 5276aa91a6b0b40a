/*
 * Stores the example people and gives those on a fixed list a common password. Users are made
 * through addUser, which fills in what a record needs, and a local helper that places them in the
 * outfitter's tenant unless told otherwise. Companies and roles must be stored first. Passwords
 * are kept apart from the users and are set in a separate step, which looks the users up by name
 * and so has an effect only once they are stored.
 */
import { memoize } from "../../src/base/values/memoize.ts";
import { hashPassword, isPassword } from "../base/secrets.ts";
import type { User } from "../records/records.ts";
import { endSessionsOf } from "../session/sessions.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import type { Companies } from "./seedCompanies.ts";
import type { Roles } from "./seedRoles.ts";

/** Adds somebody who has signed in before. */
export function addUser(
  store: Store,
  members: Pick<User, "tenantId" | "userName" | "name"> & Partial<User>,
): User {
  // The userName doubles as the email and the ownAddress unless the caller gives others. The
  // members win over all defaults, even with an explicit undefined, so leave a property out to
  // keep its default.
  return store.users.put({
    userId: newId(),
    email: members.userName,
    ownAddress: members.userName,
    otherTenantIds: [],
    roles: [],
    userRoleIds: [],
    divs: [],
    ...members,
  });
}

export function seedUsers(store: Store, { outfitter, office, maker }: Companies, roles: Roles) {
  // The tenant stands before the members so that a user of another company can replace it, as the
  // factory manager does below.
  const user = (members: Pick<User, "userName" | "name"> & Partial<User>) =>
    addUser(store, { tenantId: outfitter.tenantId, ...members });

  // Belongs to the outfitter and has the office as a second tenant.
  const admin = user({
    otherTenantIds: [office.tenantId],
    userName: "admin@vexo.example",
    name: "Ingrid Solberg",
    title: "Head of Quality",
    country: "NO",
    roles: ["Admin"],
  });
  const inspector = user({
    userName: "inspector@vexo.example",
    name: "Minh Tran",
    title: "Senior Inspector",
    country: "VN",
    userRoleIds: [roles.inspector.roleId],
  });
  user({
    userName: "service@vexo.example",
    name: "Vexo Service",
    title: "Customer Service",
    roles: ["Admin"],
    serviceLevel: 1,
  });
  user({
    userName: "designer@vexo.example",
    name: "Clara Nyberg",
    title: "Form Designer",
    roles: ["TemplateDesign", "ListAdmin"],
    userRoleIds: [roles.manager.roleId],
  });
  user({
    userName: "buyer@vexo.example",
    name: "Jonas Lindqvist",
    title: "Buyer",
    userRoleIds: [roles.manager.roleId],
    usesAD: true,
  });
  // The one user here with a tenant other than the outfitter's.
  user({
    tenantId: maker.tenantId,
    userName: "admin@partner.example",
    name: "Lan Pham",
    title: "Factory Manager",
    country: "VN",
    roles: ["Admin"],
  });
  // Writes numbers the German way, with 1.234,5 for one thousand two hundred thirty-four and a
  // half.
  const analyst = user({
    userName: "analyst@vexo.example",
    name: "Katrin Böhm",
    title: "Laboratory Analyst",
    country: "DE",
    decimalSeparator: ",",
    thousandSeparator: ".",
    userRoleIds: [roles.manager.roleId],
  });
  // Only the users that other seeds refer to are returned. The rest are found through the store.
  return { admin, analyst, inspector };
}

export type Users = ReturnType<typeof seedUsers>;

/** The example users who sign in with a password. */
export const exampleUsers = [
  "admin@vexo.example",
  "inspector@vexo.example",
  "analyst@vexo.example",
  "freelancer@vexo.example",
  "designer@vexo.example",
  "service@vexo.example",
  "admin@partner.example",
];

/** Gives one password to all of them, and to nobody who was added later. Whoever came in with another one is signed out. */
export async function setDemoPassword(store: Store, password: string): Promise<void> {
  // Hashed once, so all users updated in this call get the same hash. That is what lets the next
  // call test it a single time for all of them.
  const hash = await hashPassword(password);
  // To test one takes long, and they have had the former one in common, too.
  const isSame = memoize((known) => isPassword(password, known), exampleUsers.length);
  // Goes through the users in the store, not through the list, so a listed name that isn't stored
  // is passed over and gets no password record.
  for (const { userId } of store.users.where(({ userName }) => exampleUsers.includes(userName))) {
    // Somebody who has this password already is left alone, sessions included. Calling this again
    // with the same password therefore signs nobody out.
    if (await isSame(store.passwords.get(userId)?.hash ?? "")) continue;
    store.passwords.put({ userId, hash });
    endSessionsOf(store, userId);
  }
}
