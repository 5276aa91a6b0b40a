/*
 * Serves users their notifications and the rules by which they want to be told of documents. Reads
 * are narrowed to the caller's user and tenant, while both ways to alter a notification run
 * through one function that checks the owner and stamps the time. The rules use the generic
 * collection routes, which get only what is special to them.
 */
import { sentRestrictor } from "../admin/sentRestrictor.ts";
import { Refusal } from "../base/Refusal.ts";
import { asks, some, text } from "../base/schemas.ts";
import { timeOfNews } from "../forms/notify.ts";
import type { Api, ApiRequest } from "../http/Api.ts";
import type { Server } from "../http/Server.ts";
import type { Notification } from "../records/records.ts";
import { sharedTemplate } from "../templates/visibleTemplates.ts";
import { serveCollection } from "./serveCollection.ts";

/** Users' notifications about documents. */
export function notificationRoutes(app: Api, { store }: Server): void {
  /** With a time only what has changed since. Dismissed notifications stay, flagged, so that devices learn of them. */
  app.get("/notification", asks({ timestamp: text }), async ({ caller, query: { timestamp } }) =>
    store.notifications
      .by(timestamp ? "user" : "undismissed", caller.userId, { after: timestamp })
      .filter((each) => each.tenantId === caller.tenantId)
      .map(({ userId, tenantId, ...notification }) => ({
        ...notification,
        channelId: store.messages.get(notification.messageId ?? "")?.channelId,
      })),
  );

  app.post("/notification/:notificationId/status/1", async (request) => {
    change(request, { status: 1 });
    return {};
  });

  app.delete("/notification/:notificationId", async (request) => {
    change(request, { deleted: true });
    return {};
  });

  // Somebody else's notification is answered with the same 404 as an unknown id, so the answer
  // doesn't tell that it exists. The new lastChange is what makes a later read with a timestamp
  // include the change.
  function change({ caller, params }: ApiRequest, members: Partial<Notification>): void {
    const notification = store.notifications.get(params.notificationId);
    if (!notification || notification.userId !== caller.userId) throw new Refusal(404);
    store.notifications.change(notification, { ...members, lastChange: timeOfNews(store, caller.userId) });
  }
}

/** Each user's standing wishes to be notified about documents. */
export function watchlistRoutes(app: Api, { store }: Server): void {
  serveCollection(app, store.watchlistRules, {
    path: "/watchlist/rules",
    most: 200,
    body: some({ templateId: text, restrictor: sentRestrictor }),
    hidden: ["userId"],
    concerns: (rule, caller) => rule.userId === caller.userId,
    beforeStoring(rule, caller) {
      if (!sharedTemplate(store, caller, rule.templateId ?? ""))
        throw new Refusal(400, "A rule needs a template.");
      // The owner is set after the spread, so it overrides any userId in the rule; the check in
      // concerns relies on it.
      return { ...rule, userId: caller.userId };
    },
  });
}
