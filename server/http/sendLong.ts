import { Readable } from "node:stream";
import type { FastifyReply } from "fastify";

/** Sends the texts of a list's members between two others. All at once would take long to write, and to clean up after. */
export async function sendLong(
  reply: FastifyReply,
  start: string,
  portions: AsyncIterable<string[]> | Iterable<string[]>,
  end: string,
): Promise<FastifyReply> {
  const pieces: Buffer[] = [];
  for await (const portion of portions)
    if (portion.length) pieces.push(Buffer.from((pieces.length ? "," : "") + portion.join()));
  const answer = [Buffer.from(start), ...pieces, Buffer.from(end)];
  return reply.type("application/json; charset=utf-8").send(Readable.from(answer, { objectMode: false }));
}
