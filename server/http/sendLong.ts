import { Readable } from "node:stream";
import type { FastifyReply } from "fastify";
import { inPortions } from "../store/inPortions.ts";
import type { Store } from "../store/openStore.ts";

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

/** Sends a list whose members are made in portions: the memory never holds all of them, and others are served meanwhile. */
export function sendEach<T>(
  reply: FastifyReply,
  store: Store,
  items: Iterable<T>,
  answerFor: (item: T) => unknown,
): FastifyReply {
  async function* pieces() {
    let before = "[";
    for await (const portion of inPortions(store, items, (item) => [JSON.stringify(answerFor(item))])) {
      if (!portion.length) continue;
      yield before + portion.join();
      before = ",";
    }
    yield before === "[" ? "[]" : "]";
  }
  const answer = Readable.from(pieces(), { objectMode: false });
  return reply.type("application/json; charset=utf-8").send(answer);
}
