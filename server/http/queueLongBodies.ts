import { open, rm } from "node:fs/promises";
import { join } from "node:path";
import type { Readable } from "node:stream";
import type { FastifyInstance, FastifyRequest, preParsingAsyncHookHandler } from "fastify";
import { MEGABYTE } from "../base/schemas.ts";
import { FairTurns } from "../store/FairTurns.ts";
import { newId } from "../store/newId.ts";
import { writeSteadily } from "../store/writeSafely.ts";
import { upTo } from "./asLongAsStored.ts";

declare module "fastify" {
  interface FastifyRequest {
    /** Lets the next long body be read. */
    endTurn?: () => void;
  }
}

/** In bytes. What is read from a body can take twenty times its memory. */
const LONG = MEGABYTE / 10;

/**
 * Fifty long bodies at once would fill the memory. So they wait on the disk, where slow lines keep nobody waiting, until it
 * is their sender's turn. It lasts until the answer is ready.
 */
export function queueLongBodies(app: FastifyInstance, folder: string): void {
  const turns = new FairTurns(3, 1);
  const wait: preParsingAsyncHookHandler = async (request, _reply, body) => {
    if (!isLong(request)) return body;
    const kept = await keep(upTo(request.routeOptions.bodyLimit, body), folder);
    request.endTurn = await turns.begin(request.caller?.userId ?? request.ip);
    return kept;
  };

  app.decorateRequest("endTurn");
  app.addHook("onRoute", (route) => {
    // After the hooks that refuse a body for its length.
    route.preParsing = [route.preParsing ?? [], wait].flat();
  });
  app.addHook("onSend", async (request) => {
    request.endTurn?.();
    request.endTurn = undefined; // an answer that fails is followed by another
  });
}

function isLong({ headers }: FastifyRequest): boolean {
  const isJson = headers["content-type"]?.startsWith("application/json");
  return Boolean(isJson && (headers["transfer-encoding"] || Number(headers["content-length"]) > LONG));
}

/** The same bytes from a file that is gone when it has been read, or with the server. */
async function keep(body: AsyncIterable<Uint8Array>, folder: string): Promise<Readable> {
  const path = join(folder, `${newId()}.new`);
  const file = await open(path, "w+", 0o600);
  try {
    await rm(path);
    await writeSteadily(file, body);
    return file.createReadStream({ start: 0 });
  } catch (error) {
    await file.close();
    throw error;
  }
}
