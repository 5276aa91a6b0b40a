import type { ServerResponse } from "node:http";
import { finished } from "node:stream/promises";
import type { FastifyInstance } from "fastify";
import { FairTurns } from "../store/FairTurns.ts";

/** Browsers have six at a time. */
const MOST_OF_EACH = 10;

/**
 * Begins so many requests of one user at a time, and the next one when an earlier answer has been taken: hundreds of long
 * answers would fill the memory. Called after whatever else stands around handlers.
 */
export function limitRequests(app: FastifyInstance): void {
  const turns = new FairTurns(Number.POSITIVE_INFINITY, MOST_OF_EACH);
  const beginTurn = (answer: ServerResponse, userId: string) =>
    new Promise<void>((begin) => {
      const untilTaken = () => {
        answer.setMaxListeners(20); // to send a file takes the usual ten
        begin();
        return finished(answer).catch(() => undefined); // the line was cut
      };
      void turns.take(untilTaken, userId);
    });

  app.addHook("onRoute", (route) => {
    if (route.config?.open || "websocket" in route) return;
    const { handler } = route;
    route.handler = async function (request, reply) {
      await beginTurn(reply.raw, request.caller.userId);
      return handler.call(this, request, reply);
    };
  });
}
