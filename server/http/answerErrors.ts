import type { FastifyInstance } from "fastify";

const CUT_LINE = ["ERR_STREAM_PREMATURE_CLOSE", "ECONNRESET"];

/** Answers a refused or failed request: `message` for the user, or nothing, and then the client's own text is shown. */
export function answerErrors(app: FastifyInstance): void {
  app.setErrorHandler<Error & { statusCode?: number; code?: string }>((error, request, reply) => {
    const status = error.statusCode ?? 500;
    if (status >= 500) {
      // A line that was cut during the request or its answer is no fault of the server.
      if (!CUT_LINE.includes(error.code ?? ""))
        console.error(`${request.method} ${request.url} failed:`, error);
      return reply.code(status).send();
    }
    return reply.code(status).send(error.message ? { message: error.message } : undefined);
  });
  app.setNotFoundHandler((_request, reply) => reply.code(404).send());
}
