import { setImmediate } from "node:timers/promises";
import type { FastifyInstance, FastifyReply, FastifyRequest } from "fastify";
import { Refusal } from "../base/Refusal.ts";
import { MEGABYTE } from "../base/schemas.ts";
import { renewCaller } from "../session/requireSession.ts";
import { transactAnew } from "../store/findAside.ts";
import type { Store } from "../store/openStore.ts";
import { GivenUpWrites } from "./GivenUpWrites.ts";

declare module "fastify" {
  interface FastifyInstance {
    store: Store;
  }
  interface FastifyContextConfig {
    /** The handler awaits something slow, so it gets no transaction: it writes within `store.transaction`. */
    slow?: boolean;
  }
}

/** In bytes: of a body that takes a while. */
const LARGE = MEGABYTE / 10;

/**
 * Makes each request one transaction, whose answer leaves only when it is on the disk. To write a long answer takes time,
 * too: that is the request's turn as well.
 */
export function transactRequests(app: FastifyInstance, store: Store): void {
  const givenUp = new GivenUpWrites();
  app.decorate("store", store);
  app.addHook("onRoute", (route) => {
    if ("websocket" in route) return;
    const { handler, config } = route;
    route.handler = async function (request, reply) {
      const work = () => {
        // Cancelled while it waited for its turn or was held up on the line, or it comes again.
        if (request.raw.socket.destroyed || givenUp.has(request)) throw new Refusal(499);
        renewCaller(request);
        givenUp.note(request);
        return handler.call(this, request, reply);
      };
      const answer = config?.slow ? await work() : await transacted(request, () => answerOf(reply, work));
      if (reply.sent) return reply;
      const endTurn = store.watch.beginTurn();
      try {
        return reply.send(answer);
      } finally {
        endTurn();
      }
    };
  });

  async function transacted(request: FastifyRequest, work: () => Promise<unknown>): Promise<unknown> {
    await letOthersGo(request);
    const answer = await transactAnew(store, work, { confirms: request.method !== "GET" });
    await letOthersGo(request);
    return answer;
  }
}

/** To read a large body, to store it and to write the answer takes long enough each. */
async function letOthersGo({ headers }: FastifyRequest): Promise<void> {
  if (Number(headers["content-length"]) > LARGE) await setImmediate();
}

/** What a handler returns or sends, held back. */
function answerOf(reply: FastifyReply, handle: () => unknown): Promise<unknown> {
  const { send } = reply;
  return new Promise((resolve, reject) => {
    reply.send = (answer) => {
      resolve(answer);
      return reply;
    };
    Promise.resolve(handle()).then(resolve, reject);
  }).finally(() => {
    reply.send = send;
  });
}
