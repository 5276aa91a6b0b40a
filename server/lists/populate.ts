import type { List, ListItem } from "../records/List.ts";
import { laterThan } from "../store/laterThan.ts";
import type { Store } from "../store/openStore.ts";

/** Some lists hold the company's users, as they are at the moment, with what editors have added to them. */
export function populate(store: Store, list: List): List {
  if (!isPopulated(list)) return list;
  const users = store.users.where((user) => user.tenantId === list.tenantId);
  const stored = new Map(list.userItems?.map(({ v, ...item }) => [item.id, item]));
  const items = users
    .filter((user) => !user.del)
    .map(
      ({ userId, name, email, userName }): ListItem => ({
        ...stored.get(userId),
        id: userId,
        ...(list.autoPopulate === "users" ? { t: `${name} <${email}>`, v: userId } : { t: userName }),
      }),
    );
  // Devices fetch a list when its time has changed, so deleted users count here, too.
  const times = [list.userLeftAt, ...users.map((user) => user.updatedAt)].map((time) => String(time ?? ""));
  return { ...list, items, lastChange: [list.lastChange, ...times].sort().at(-1) ?? list.lastChange };
}

/**
 * A list that holds users keeps its own items for the time when it is filled by hand again, and what was added to the
 * users for the time after. Devices are shown the users only, and send them as its items.
 */
export function withOwnItems(store: Store, before: List, sent: List): List {
  if (!isPopulated(before)) return sent;
  const isUser = ({ id }: ListItem) => Boolean(store.users.get(id) ?? store.formerUsers.get(id));
  const known = new Set(sent.items.map(({ id }) => id));
  const kept = before.items.filter(({ id }) => !known.has(id));
  const items = [...kept, ...sent.items].filter((item) => !isUser(item));
  return { ...sent, items, userItems: sent.items.filter(isUser) };
}

function isPopulated({ autoPopulate }: List): boolean {
  return autoPopulate === "users" || autoPopulate === "usernames";
}

/** The time of a change to a company's users: devices have none as late of the lists that the users fill. */
export function nextUserChange(store: Store, tenantId: string): string {
  const lists = store.lists.where((list) => list.tenantId === tenantId && Boolean(list.autoPopulate));
  const times = lists.map((list) => populate(store, list).lastChange);
  return laterThan(times.sort().at(-1));
}
