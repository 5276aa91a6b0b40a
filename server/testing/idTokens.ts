import type { FastifyInstance } from "fastify";
import { jsonText } from "../http/jsonText.ts";

/** POST /api/test/idtoken {email} answers a token as a Microsoft sign-in of that user would give it. */
export function idTokens(app: FastifyInstance, sign: (email: string) => Promise<string>): void {
  app.post<{ Body: { email: string } }>("/api/test/idtoken", async ({ body }, reply) =>
    jsonText(reply, await sign(body.email)),
  );
}
