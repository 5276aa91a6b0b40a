import type { FastifyInstance, FastifyRequest } from "fastify";
import { Refusal } from "./Refusal.ts";
import { MEGABYTE } from "./schemas.ts";

declare module "fastify" {
  interface FastifyContextConfig {
    /** The handler reads the parts of a multipart body itself, as they come. */
    streamsFiles?: boolean;
  }
}

export interface Upload {
  name: string;
  type: string;
  bytes: Buffer;
}

/** Devices send files of up to this size. */
export const mostFileBytes = 100 * MEGABYTE;
const mostBytesAtOnce = 3 * mostFileBytes;

const received = new WeakMap<FastifyRequest, Upload[]>();

/** The files of a multipart request. */
export function readUploads(request: FastifyRequest): Upload[] {
  const files = received.get(request);
  if (!files) throw new Refusal(400, "The request holds no files.");
  return files;
}

/** Takes in a signed-in user's files before the request's transaction begins: a slow line holds up nobody else. */
export function receiveUploads(app: FastifyInstance): void {
  app.addHook("preHandler", async (request) => {
    const { open, streamsFiles } = request.routeOptions.config;
    if (!request.isMultipart() || open || streamsFiles) return;
    received.set(request, await readFiles(request).catch(refuseUnreadable));
  });
}

/** For what the multipart parser throws: without a status, it would pass for a fault of the server. */
export function refuseUnreadable(error: unknown): never {
  throw Object(error).statusCode ? error : new Refusal(400, "The files didn't arrive whole.");
}

async function readFiles(request: FastifyRequest): Promise<Upload[]> {
  const files: Upload[] = [];
  for await (const part of request.parts({ limits: { fileSize: mostFileBytes, fields: 50 } })) {
    if (part.type === "field") continue;
    files.push({ name: part.filename, type: part.mimetype, bytes: await part.toBuffer() });
    if (files.reduce((sum, { bytes }) => sum + bytes.length, 0) > mostBytesAtOnce)
      throw new Refusal(413, "These files are too large to be sent at once.");
  }
  return files;
}
