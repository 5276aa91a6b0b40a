/*
 * Sends bodies of several lengths to a route with the options of asLongAsStored, and checks which
 * are taken and which get a 413.
 */
import { Readable } from "node:stream";
import Fastify from "fastify";
import { expect, test } from "vitest";
import { asLongAsStored } from "./asLongAsStored.ts";

const MOST = 100_000;
/**
 * An edit may add a tenth of MEGABYTE to these 900,000 bytes, so 950,000 pass and 1,100,000 don't.
 */
const stored = new Map([["long", 900_000]]);

test.each([
  ["short", MOST, 200],
  ["short", 300_000, 413],
  ["long", 950_000, 200],
  ["long", 1_100_000, 413],
])(
  "what is stored beyond the limit can be edited, and nothing else: %s, %d bytes",
  async (id, length, status) => {
    const app = Fastify();
    app.put(
      "/:id",
      asLongAsStored(MOST, (each) => stored.get(each) ?? 0),
      async ({ body }) => body,
    );
    const text = "x".repeat(length);
    const put = (payload: string | Readable) =>
      app.inject({ method: "PUT", url: `/${id}`, payload, headers: { "content-type": "text/plain" } });
    expect((await put(text)).statusCode).toBe(status);
    // A stream comes without a content-length, so upTo has to count its parts as they arrive.
    expect((await put(Readable.from([Buffer.from(text)]))).statusCode).toBe(status);
  },
);
