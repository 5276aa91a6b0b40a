import { Readable } from "node:stream";
import type { preParsingAsyncHookHandler } from "fastify";
import { Refusal } from "../base/Refusal.ts";
import { MEGABYTE } from "../base/schemas.ts";

/** Nothing that is stored is longer: servers once took so much. */
const LONGEST = 32 * MEGABYTE;
/** How much longer an edit may make what is beyond today's limit. */
const ONE_EDIT = MEGABYTE / 10;

/**
 * The options of a route that changes something stored: what has become longer than new ones may be stays editable.
 *
 * @param lengthOf returns how many bytes the thing with an id has
 */
export function asLongAsStored(bytes: number, lengthOf: (id: string) => number) {
  const preParsing: preParsingAsyncHookHandler = async ({ headers, params }, _reply, body) => {
    const length = Number(headers["content-length"]);
    if (length <= bytes) return body;
    const [id] = Object.values(Object(params));
    const most = Math.max(bytes, lengthOf(String(id)) + ONE_EDIT);
    if (length > most) throw new Refusal(413);
    return Number.isNaN(length) ? Readable.from(upTo(most, body)) : body;
  };
  return { bodyLimit: LONGEST, preParsing };
}

/** The line stays open after a refusal, which has to be answered. */
export async function* upTo(most: number, body: Readable): AsyncGenerator<Uint8Array> {
  let length = 0;
  for await (const part of body.iterator({ destroyOnReturn: false })) {
    length += part.length;
    if (length > most) throw new Refusal(413);
    yield part;
  }
}
