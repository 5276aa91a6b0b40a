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

/** Sends a list whose members are made one after another, so that the memory never holds all of them. */
export function sendEach<T>(
  reply: FastifyReply,
  items: Iterable<T>,
  answerFor: (item: T) => unknown,
): FastifyReply {
  function* pieces() {
    let before = "[";
    for (const item of items) {
      yield before + JSON.stringify(answerFor(item));
      before = ",";
    }
    if (before === "[") yield before;
    yield "]";
  }
  const answer = Readable.from(pieces(), { objectMode: false });
  return reply.type("application/json; charset=utf-8").send(answer);
}
