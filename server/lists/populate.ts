import { laterThan } from "../store/laterThan.ts";
import type { Store } from "../store/openStore.ts";
import type { List, ListItem } from "./List.ts";

/** Some lists hold the company's users, as they are at the moment, with what editors have added to them. */
export function populate(store: Store, list: List): List {
  if (list.autoPopulate !== "users" && list.autoPopulate !== "usernames") return list;
  const users = store.users.where((user) => user.tenantId === list.tenantId);
  const stored = new Map(list.items.map(({ v, ...item }) => [item.id, item]));
  const items = users
    .filter((user) => !user.del)
    .map(
      ({ userId, name, email, userName }): ListItem => ({
        ...stored.get(userId),
        id: userId,
        ...(list.autoPopulate === "users" ? { t: `${name} <${email}>`, v: userId } : { t: userName }),
      }),
    );
  // Devices fetch a newer list only, so deleted users count here, too.
  const times = [list.userLeftAt, ...users.map((user) => user.updatedAt)].map((time) => String(time ?? ""));
  return { ...list, items, lastChange: [list.lastChange, ...times].sort().at(-1) ?? list.lastChange };
}

/** The time of a change to a company's users: devices have none as late of the lists that the users fill. */
export function nextUserChange(store: Store, tenantId: string): string {
  const lists = store.lists.where((list) => list.tenantId === tenantId && Boolean(list.autoPopulate));
  const times = lists.map((list) => populate(store, list).lastChange);
  return laterThan(times.sort().at(-1));
}
