import type { FastifyInstance, FastifyRequest } from "fastify";
import { clock } from "../../src/base/dates/clock.ts";
import { Refusal } from "../http/Refusal.ts";
import type { Server } from "../Server.ts";
import type { Notification } from "../store/records.ts";

interface OneNotification {
  Params: { notificationId: string };
}

/** What users are told about documents. */
export function notificationRoutes(app: FastifyInstance, { store }: Server): void {
  /** With a time only what has changed since; so that devices hear of dismissed ones, they stay, flagged. */
  app.get<{ Querystring: { timestamp?: string } }>(
    "/notification",
    async ({ caller, query: { timestamp } }) =>
      store.notifications
        .where((each) => each.userId === caller.userId && each.tenantId === caller.tenantId)
        .filter((each) => (timestamp ? each.lastChange > timestamp : !each.deleted))
        .map(({ userId, tenantId, ...notification }) => notification),
  );

  app.post<OneNotification>("/notification/:notificationId/status/1", async (request) => {
    change(request, { status: 1 });
    return {};
  });

  app.delete<OneNotification>("/notification/:notificationId", async (request) => {
    change(request, { deleted: true });
    return {};
  });

  function change({ caller, params }: FastifyRequest<OneNotification>, members: Partial<Notification>): void {
    const notification = store.notifications.get(params.notificationId);
    if (!notification || notification.userId !== caller.userId) throw new Refusal(404);
    store.notifications.change(notification, { ...members, lastChange: new Date(clock.now()).toISOString() });
  }
}
