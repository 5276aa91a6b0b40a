import type { FastifyReply } from "fastify";

/** Sends a text, or a value that may be one, as JSON; a plain `return text` would send it without quotes. */
export function jsonText(reply: FastifyReply, text: unknown): FastifyReply {
  return reply.type("application/json; charset=utf-8").send(JSON.stringify(text));
}
