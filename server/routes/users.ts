/*
 * Serves the administration of a tenant's users: listing, adding, changing, deleting and exporting
 * them, with the shorter profiles that colleagues see. Adding, changing and deleting all pass
 * through save, which checks the caller's rights, settles sign-in name and address, and stores the
 * record. After adding and changing, invite compares the stored user with the earlier one to
 * decide whether a mail is due. The limit on taken names is created once with the routes, so all
 * requests share it, counted by tenant.
 */
import type { Static } from "typebox";
import { regex } from "../../src/base/text/strings.ts";
import { changeUser } from "../admin/itemsInFilters.ts";
import { mustHoldUser } from "../admin/mustHold.ts";
import { forgetPeople } from "../admin/references.ts";
import { sendPasswordLink } from "../admin/sendPasswordLink.ts";
import { Refusal } from "../base/Refusal.ts";
import { asks, flag, some, takes, text, texts } from "../base/schemas.ts";
import { removeMark, unlockAllOf } from "../forms/removeMark.ts";
import type { Api } from "../http/Api.ts";
import { jsonText } from "../http/jsonText.ts";
import { onTopOf } from "../http/onTopOf.ts";
import { datedIdForNew, ownItem } from "../http/ownItems.ts";
import type { Server } from "../http/Server.ts";
import { sendCsv } from "../http/sendCsv.ts";
import { sendEach } from "../http/sendLong.ts";
import { withDefaults } from "../http/withDefaults.ts";
import { withoutLocalFlags } from "../http/withoutLocalFlags.ts";
import { nextUserChange } from "../lists/populate.ts";
import type { Item } from "../records/Item.ts";
import { sentLevels, type User } from "../records/records.ts";
import { holdersOf } from "../session/accountsNamed.ts";
import type { Caller } from "../session/Caller.ts";
import { describeUser } from "../session/describeUser.ts";
import { Limit } from "../session/Limit.ts";
import { employersOf, partnersOf, worksFor } from "../session/profileOf.ts";
import { endSessionsOf } from "../session/sessions.ts";
import { newId } from "../store/newId.ts";
import { mustKnowIds } from "../templates/mustKnowIds.ts";
import { userChoices } from "./userSettings.ts";

const sentUser = some({
  ...sentLevels,
  ...userChoices,
  userName: text,
  name: text,
  email: text,
  title: text,
  roles: texts,
  userRoleIds: texts,
  divs: texts,
  del: flag,
  isReadOnly: flag,
  defaultNotify: flag,
  usesAD: flag,
});

/** In an hour, for each company: whoever is told of more has looked for accounts, not added colleagues. */
const MOST_TAKEN = 20;

const csvColumns = {
  userId: "User Id",
  email: "Email",
  name: "Name",
  title: "Title",
  roles: "Admin Roles",
  userRoles: "User Roles",
  divs: "Dividers",
  view: "View",
  create: "Create",
  edit: "Edit",
  delete: "Delete",
  permit: "Assign",
  isReadOnly: "Read-Only",
  lastLogin: "Last Login",
};

/** The tenant's users, as their administrators see them. */
export function userRoutes(app: Api, server: Server): void {
  const { store } = server;
  const takenNames = new Limit(MOST_TAKEN, 60);

  app.get("/users", async ({ caller, query }, reply) => {
    caller.mustHave("UserAdmin");
    return sendEach(reply, store, usersOf(caller, query.incldel === "true"), shown);
  });

  app.post("/users", takes(sentUser), async (request) => {
    const id = datedIdForNew(request, store.users);
    // The id may belong to a stored user already. The post then works as a change of that record,
    // and an unchanged address brings no second invitation.
    const earlier = store.users.get(id);
    const user = save(request.caller, onTopOf(earlier, request.body), earlier, id);
    await invite(request.caller, user, earlier);
    return shown(user);
  });

  app.put("/users/:userId", takes(sentUser), async ({ caller, body, params }) => {
    const stored = find(caller, params.userId);
    const user = save(caller, onTopOf(stored, body), stored);
    await invite(caller, user, stored);
    return shown(user);
  });

  /** For good. Marking a user as deleted is a change like any other. */
  app.delete("/users/:userId", async ({ caller, params }) => {
    const user = find(caller, params.userId);
    // Going through save also refuses one's own account and ends the user's sessions, both before
    // anything is removed.
    save(caller, { del: true }, { ...user, del: false }); // takes the same rights, also when marked already
    const { userId, tenantId, otherTenantIds, serviceLevel, name, email } = user;
    // With these few members profilesFor can still name the person after the record is gone.
    store.formerUsers.put({ userId, tenantId, otherTenantIds, serviceLevel, name, email });
    noteLeaving(caller.tenantId); // while the time of the last change is known
    for (const items of [store.users, store.passwords, store.passwordResets]) items.remove(user.userId);
    forgetPeople(store, user.userId);
    removeMark(store, "owner", user.userId);
    unlockAllOf(store, user.userId);
    return {};
  });

  /** Partners are listed, too, without a user id: tasks can be assigned to them. Deleted users keep theirs. */
  app.get("/users/profile", async ({ caller, query }, reply) =>
    sendEach(reply, store, profilesFor(caller, query.incldel === "true"), (profile) => profile),
  );

  app.get("/users/csv", async ({ caller }, reply) => {
    if (!caller.user.serviceLevel) throw new Refusal(403, "Only Vexo's service staff can export users.");
    // Lists become one cell each: ["Admin", "UserAdmin"] is written as "Admin, UserAdmin". The id
    // of a role that is no longer stored stands for itself.
    const rows = usersOf(caller).map((user) => ({
      ...user,
      roles: user.roles.join(", "),
      userRoles: user.userRoleIds.map((roleId) => store.roles.get(roleId)?.name ?? roleId).join(", "),
      divs: user.divs.join(", "),
    }));
    return sendCsv(reply, "users.csv", csvColumns, rows);
  });

  function* profilesFor({ tenantId }: Caller, withDeleted: boolean) {
    // Each entry bears the caller's tenant id, even for a user whose own tenantId is another.
    for (const user of store.users.where((each) => worksFor(each, tenantId))) yield colleague(user, tenantId);
    for (const partner of partnersOf(tenantId, store))
      yield { tenantId: partner.tenantId, name: partner.name };
    if (!withDeleted) return;
    // Deleted people come from two places: records that are still stored with the mark, and the
    // remains that the delete route puts into formerUsers.
    const marked = store.users.where((user) => user.del === true && employersOf(user).includes(tenantId));
    for (const { userId, name } of [...marked, ...store.formerUsers.by("tenant", tenantId)])
      yield { tenantId, userId, name, del: true };
  }

  function usersOf({ tenantId }: Caller, withDeleted = false): User[] {
    return store.users.where((user) => user.tenantId === tenantId && (withDeleted || !user.del));
  }

  /** Lists that are filled from the users would otherwise know nothing of somebody who is gone for good. */
  function noteLeaving(tenantId: string): void {
    const userLeftAt = nextUserChange(store, tenantId);
    for (const list of store.lists.where((each) => each.tenantId === tenantId && Boolean(each.autoPopulate)))
      store.lists.change(list, { userLeftAt });
  }

  // The right is asked for before the lookup, so a caller without it learns nothing about whether
  // the id exists.
  function find(caller: Caller, userId: string): User {
    caller.mustHave("UserAdmin");
    return ownItem(store.users, caller, userId, "user");
  }

  /** Whoever hasn't begun to use the account gets a mail at each address that is entered for them. */
  async function invite(caller: Caller, user: User, old?: User): Promise<void> {
    // Without an earlier record the address counts as new. A change of the title alone leaves both
    // addresses equal and sends nothing.
    if (user.usesAD || user.del || user.email === old?.email || user.ownAddress) return;
    server.countInvited(caller, 1);
    await sendPasswordLink(server, user, `${caller.tenant.name} has invited you to Vexo.`);
  }

  // Without old, the user is a new one. The checks come before sessions, password resets and the
  // record are touched, so a refusal leaves these as they were.
  function save(
    caller: Caller,
    body: Static<typeof sentUser>,
    old?: User,
    userId = old?.userId ?? newId(),
  ): User {
    caller.mustHave("UserAdmin");
    const sent = withDefaults({ ...old, ...withoutLocalFlags(body) }, blankUser);
    // Who signs in with the e-mail address does so with the corrected one, too.
    const followsEmail = old && old.userName === old.email && sent.userName === old.userName;
    // With "old" stored as both name and address, sending only the address "new" makes "new" the
    // sign-in name, too. A sign-in name that was changed itself wins over that, and a missing one
    // is filled from the address.
    const userName = (followsEmail && sent.email) || sent.userName || sent.email;
    // An emptied address falls back to the sign-in name, so the refusal below is met only when
    // both are empty.
    const email = sent.email || userName;
    if (!userName) throw new Refusal(400, "A user needs an e-mail address.");
    // While somebody was deleted, another company may have given them an account.
    if (userName !== old?.userName || (old.del && !sent.del)) mustBeUnused(userName, caller, old);
    // An address that is stored already isn't tested again, so an older record that wouldn't pass
    // can still be changed in other ways.
    if (email !== old?.email && !regex.email.test(email))
      throw new Refusal(400, "This is no e-mail address.");
    if (sent.del && old?.userId === caller.userId) throw new Refusal(403, "You can't delete yourself.");
    // The last one couldn't be made an administrator again by anybody.
    if (old?.userId === caller.userId && old.roles.includes("Admin") && !sent.roles.includes("Admin"))
      throw new Refusal(403, "You can't take your own Global Admin role away. Ask another administrator.");
    mustKnowIds(store, caller, body, old);
    // What follows the spread wins over whatever the body carried: the tenant is the caller's, and
    // service level, other tenants, last sign-in and photo come from the stored record.
    const user: User = {
      ...sent,
      userName,
      email,
      userId,
      tenantId: caller.tenantId,
      otherTenantIds: old?.otherTenantIds ?? [],
      serviceLevel: old?.serviceLevel,
      lastLogin: old?.lastLogin,
      photoUrl: old?.photoUrl,
      updatedAt: nextUserChange(store, caller.tenantId),
    };
    mustHoldUser(store, caller, user, old);
    if (user.del) endSessionsOf(store, user.userId);
    // A link that went to the former address must not work any longer. The routes call invite
    // after save, so a new link isn't caught by this.
    if (user.email !== old?.email) store.passwordResets.remove(user.userId);
    return changeUser(store, user.tenantId, () => store.users.put(user));
  }

  /** Nobody gets a second account under an address of their own. */
  function mustBeUnused(userName: string, { tenantId }: Caller, old?: User): void {
    // Asked before the lookup: once the limit is reached, free names are refused like taken ones,
    // and the answer gives nothing away.
    const minutes = takenNames.minutesLeft(tenantId);
    if (minutes) throw new Refusal(429, `Too many sign-in names were taken. Try again in ${minutes} min.`);
    // The user's own record is left out, or a deleted user could never be recovered under the same
    // name.
    const holder = holdersOf(store, userName, tenantId).find((user) => user.userId !== old?.userId);
    if (!holder) return;
    if (holder.tenantId !== tenantId) {
      takenNames.count(tenantId);
      throw new Refusal(
        409,
        "This sign-in name has an account at another company. Please ask customer service.",
      );
    }
    if (holder.del)
      throw new Refusal(
        409,
        'A deleted user has this sign-in name. Tick "Show Deleted Users" to find and recover them.',
      );
    throw new Refusal(409, "This sign-in name is taken already.");
  }
}

/** Who the users are whose ids stand in documents. */
export function userInfoRoutes(app: Api, { store }: Server): void {
  app.get("/userinfo", asks({ id: texts }), async ({ caller, query: { id = [] } }) =>
    id.map((userId) => describeUser(store, caller, userId)),
  );

  app.get("/userinfo/:userId", async ({ caller, params }, reply) =>
    jsonText(reply, describeUser(store, caller, params.userId)),
  );
}

/** What the people of a company know of each other. */
function colleague(
  { userId, email, name, title, photoUrl, userRoleIds, view, edit }: User,
  tenantId: string,
) {
  // The levels themselves, such as "Own" or "All", stay untold. Colleagues learn only whether
  // there is one.
  const rights = { canView: Boolean(view), canEdit: Boolean(edit) };
  return { tenantId, userId, email, name, title, photoUrl, userRoleIds, ...rights };
}

/**
 * These make the lists arrays for new users as well, which save relies on when it calls includes,
 * and the export when it joins them.
 */
const blankUser = {
  userName: "",
  name: "",
  email: "",
  roles: [] as string[],
  userRoleIds: [] as string[],
  divs: [] as string[],
  del: false,
};

/**
 * Only the members named here are held back. Whatever is added to User goes out to administrators
 * unless it is named here, too.
 */
function shown({ tenantId, otherTenantIds, serviceLevel, ownAddress, timeZone, ...user }: User): Item {
  return user;
}
