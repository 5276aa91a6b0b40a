import type { FastifyInstance } from "fastify";
import { Refusal } from "./Refusal.ts";

/** Reads JSON bodies. An empty one is allowed: clients send the content type with every request. */
export function readJson(app: FastifyInstance): void {
  app.removeContentTypeParser("application/json");
  app.addContentTypeParser(
    "application/json",
    { parseAs: "string" },
    async (_request: unknown, body: string) => {
      if (!body.trim()) return {};
      try {
        return JSON.parse(body);
      } catch {
        throw new Refusal(400, "The request is not readable JSON.");
      }
    },
  );
}
