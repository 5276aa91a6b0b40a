import type { Form } from "../records/Form.ts";
import type { Notification, User } from "../records/records.ts";
import { Caller } from "../session/Caller.ts";
import { worksFor } from "../session/profileOf.ts";
import { beginWith } from "../store/inPortions.ts";
import { laterThan } from "../store/laterThan.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import { companyWhere, FormAccess } from "./FormAccess.ts";

/** So many users are told of a shared document before the answer. A partner can have a thousand. */
const MOST_AT_ONCE = 5;

/** Notifies a user about a document: its title, and below the title what has happened. */
export function notify(
  store: Store,
  { userId, tenantId }: { userId: string; tenantId: string },
  { formId, content }: Form,
  news: string,
): void {
  store.notifications.put({
    notificationId: newId(),
    tenantId,
    userId,
    status: 0,
    text: `${content.title}<br>${news}`,
    formIds: [formId],
    deleted: false,
    lastChange: timeOfNews(store, userId),
  });
}

/** Devices ask for what has come or changed since the latest notification that they have. */
export function timeOfNews({ notifications }: Store, userId: string, now?: number): string {
  return laterThan(notifications.lastOrder("user", userId), now);
}

/**
 * Notifies those of a company's users who may see a document that it was shared with them. When it has come back, these are
 * its author, who has given it away and who watches it; the others only where none of them is left.
 */
export function tellOfSharing(
  store: Store,
  sender: Pick<Caller, "user" | "tenant">,
  tenantId: string,
  form: Form,
): void {
  const isReturned = form.tenantId === tenantId;
  const news = `${isReturned ? "Returned" : "Shared"} by ${sender.user.name}, ${sender.tenant.name}`;
  const tenant = store.tenants.get(tenantId);
  if (!tenant) return;
  const users = store.users.where((user) => worksFor(user, tenantId));
  const maySee = (user: User) => new FormAccess(store, Caller.of(store, user, tenant)).may("view", form);
  const { ownerId, link, watchers } = form;
  // Of a document that was given away long ago, nobody knows by whom.
  const concerned = new Set(isReturned && link?.givenBy ? [ownerId, link.givenBy, ...watchers] : []);
  const present = users.filter((user) => concerned.has(user.userId) && maySee(user));
  const tell = (user: User) => {
    if (maySee(user)) notify(store, { userId: user.userId, tenantId }, form, news);
  };
  beginWith(store, (present.length ? present : users).values(), tell, MOST_AT_ONCE);
}

/** Takes the news of a document from whoever may no longer see it: its title can be another company's business. */
export function takeBackNews(store: Store, form: Form): void {
  const takeBack = ({ notificationId, userId }: Notification) => {
    const news = store.notifications.get(notificationId);
    if (news && !companyWhere(store, userId, "view", form))
      store.notifications.change(news, { deleted: true, lastChange: timeOfNews(store, userId) });
  };
  beginWith(store, store.notifications.by("form", form.formId).values(), takeBack, MOST_AT_ONCE);
}
