import type { IncomingMessage } from "node:http";
import { finished } from "node:stream/promises";
import type { FastifyInstance } from "fastify";
import type { Refusal } from "../base/Refusal.ts";
import { isDiskFull } from "../store/isDiskFull.ts";

const NO_ROOM = "The server has no room left, so nothing was stored. Please tell your administrator.";
const CUT_LINE = ["ERR_STREAM_PREMATURE_CLOSE", "ECONNRESET"];

/** Answers a refused or failed request: `message` for the user, or nothing, and then the client's own text is shown. */
export function answerErrors(app: FastifyInstance): void {
  app.setErrorHandler<Error & Partial<Refusal> & { code?: string }>(async (error, request, reply) => {
    await letFinish(request.raw);
    const status = error.statusCode ?? 500;
    if (status >= 500) {
      // A line that was cut during the request or its answer is no fault of the server.
      if (!CUT_LINE.includes(error.code ?? ""))
        console.error(`${request.method} ${request.url} failed:`, error);
      return reply.code(status).send(isDiskFull(error) ? { message: NO_ROOM } : undefined);
    }
    return reply.code(status).send(error.message ? { message: error.message, ...error.details } : undefined);
  });
  app.setNotFoundHandler((_request, reply) => reply.code(404).send());
}

/** Browsers read no answer while they still send: the rest is read and thrown away. */
async function letFinish(request: IncomingMessage): Promise<void> {
  if (request.complete || request.destroyed) return;
  request.unpipe();
  request.resume();
  await finished(request).catch(() => undefined); // the line was cut
}
