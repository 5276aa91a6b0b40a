import { finished } from "node:stream/promises";
import type { FastifyInstance, FastifyReply, FastifyRequest } from "fastify";
import { FairTurns } from "../store/FairTurns.ts";

declare module "fastify" {
  interface FastifyContextConfig {
    /** The answer may come late, but it is short: any number of such requests can wait for it. */
    late?: boolean;
  }
}

/** Browsers have six at a time. */
const MOST_OF_EACH = 10;

/** In milliseconds: so long the user's next request waits for a line on which nothing moves. */
const PATIENCE = 1000;
/** In milliseconds. After that the line is cut, as its answer fills the memory; files on the disk don't. */
const LONGEST_STILL = 30_000;

/**
 * Begins so many requests of one user at a time, and the next one when an earlier answer has been taken: hundreds of long
 * answers would fill the memory. Called after whatever else stands around handlers.
 */
export function limitRequests(app: FastifyInstance): void {
  const turns = new FairTurns(Number.POSITIVE_INFINITY, MOST_OF_EACH);
  app.addHook("onRoute", (route) => {
    if (route.config?.open || route.config?.late || "websocket" in route) return;
    const { handler } = route;
    route.handler = async function (request, reply) {
      if (!isUpload(request)) {
        const endTurn = await turns.begin(request.caller.userId);
        void untilTaken(reply).then(endTurn);
      }
      return handler.call(this, request, reply);
    };
  });
}

/** Its handler reads it bit by bit, however slow the line is. */
function isUpload({ raw }: FastifyRequest): boolean {
  return !raw.complete;
}

function untilTaken(reply: FastifyReply): Promise<void> {
  reply.raw.setMaxListeners(20); // to send a file takes the usual ten
  return Promise.race([finished(reply.raw).catch(() => undefined), untilStill(reply)]);
}

/** Resolves when the line doesn't take what waits for it, and sees to it that this doesn't go on for long. */
function untilStill(reply: FastifyReply): Promise<void> {
  const answer = reply.raw;
  return new Promise((resolve) => {
    answer.setTimeout(PATIENCE, () => {
      if (!answer.writableLength) return; // it is the server that takes long
      resolve();
      const isStoredFile = reply.hasHeader("accept-ranges");
      if (!isStoredFile) answer.setTimeout(LONGEST_STILL, () => answer.destroy());
    });
  });
}
