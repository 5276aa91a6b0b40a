import { basename } from "node:path";
import fastifyStatic from "@fastify/static";
import type { FastifyInstance } from "fastify";

/** Serves the built application. */
export async function serveApplication(app: FastifyInstance, folder: string): Promise<void> {
  await app.register(fastifyStatic, {
    root: folder,
    cacheControl: false,
    preCompressed: true,
    setHeaders(response, path) {
      response.setHeader("cache-control", cachingOf(path));
      response.setHeader("vary", "accept-encoding");
    },
  });
}

/** Built files carry a hash in their names; the page and the offline worker decide which of them are used. */
function cachingOf(path: string): string {
  if (["index.html", "offlineWorker.js"].includes(basename(path))) return "no-store";
  if (path.includes("/assets/")) return "public, max-age=31536000, immutable";
  // One illustration is fetched ahead, to be shown when there is no connection.
  if (path.includes("/illustrations/")) return "public, max-age=86400";
  return "no-cache";
}
