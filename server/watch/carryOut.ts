import type { FastifyInstance, FastifyRequest } from "fastify";
import { hashSecret } from "../base/secrets.ts";
import { causedBy } from "./causes.ts";
import type { HoldUps } from "./HoldUps.ts";

declare module "fastify" {
  interface FastifyInstance {
    holdUps: HoldUps;
  }
}

/** Does so for every route that is added from now on. Called last, it covers all that others have put around them. */
export function carryOutRequests(app: FastifyInstance, holdUps: HoldUps): void {
  app.decorate("holdUps", holdUps);
  app.addHook("onRoute", (route) => {
    if ("websocket" in route) return;
    const { handler } = route;
    route.handler = function (request, reply) {
      // A document that is sent again says when; its length stays.
      const content = `${request.url.replace(/_dc=\d+&?/, "")} ${request.headers["content-length"]}`;
      return carryOut(request, content, () => handler.call(this, request, reply));
    };
  });
}

/**
 * Does what a request asks for, or a message on its web socket: known as the cause of all that follows, and refused if it
 * has held up everybody before.
 */
export function carryOut<R>(request: FastifyRequest, content: string, work: () => R): R {
  const { method, routeOptions, caller, ip, server } = request;
  const title = `${method} ${routeOptions.url}`;
  const cause = { userId: caller?.userId ?? ip, title, key: hashSecret(`${title} ${content}`) };
  server.holdUps.mustBeHarmless(cause);
  return causedBy(cause, work);
}
