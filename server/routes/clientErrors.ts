import type { FastifyInstance } from "fastify";
import { Refusal } from "../http/Refusal.ts";
import { withoutLocalFlags } from "../http/withoutLocalFlags.ts";
import type { Server } from "../Server.ts";
import { newId } from "../store/newId.ts";

const most = 10;
const kept = 1000;

/** Keeps the failures that devices report. */
export function clientErrorRoutes(app: FastifyInstance, { store }: Server): void {
  app.post("/error", { config: { open: true } }, async ({ body }) => {
    if (!Array.isArray(body) || body.length > most)
      throw new Refusal(400, `A list of at most ${most} records.`);
    for (const error of body) store.clientErrors.put({ ...withoutLocalFlags(error), errorId: newId() });
    for (const old of store.clientErrors.all().slice(0, -kept))
      store.clientErrors.remove(String(old.errorId));
    return {};
  });
}
