import type { FastifyInstance, FastifyRequest } from "fastify";
import { Refusal } from "./Refusal.ts";

declare module "fastify" {
  interface FastifyContextConfig {
    /** How deep objects and lists may lie in one another in the body. */
    depth?: number;
  }
}

const USUAL_DEPTH = 16;

/** Ten times as many as the largest lists and templates have. An empty one takes twenty times the memory of its text. */
const MOST_OBJECTS = 300_000;

/** An object with such a member breaks whoever copies it or turns it into a text. */
const forbiddenNames = ["__proto__", "toString"];

/** Reads JSON bodies. An empty one is allowed: clients send the content type with every request. */
export function readJson(app: FastifyInstance): void {
  app.removeContentTypeParser("application/json");
  app.addContentTypeParser(
    "application/json",
    { parseAs: "string" },
    async (request: FastifyRequest, text: string) => {
      const body = parse(text);
      mustBeTame(body, request.routeOptions.config.depth ?? USUAL_DEPTH);
      return body;
    },
  );
}

function parse(text: string): unknown {
  try {
    return text.trim() ? JSON.parse(text) : {};
  } catch {
    throw new Refusal(400, "The request is not readable JSON.");
  }
}

function mustBeTame(value: unknown, depthLeft: number, left = { objects: MOST_OBJECTS }): void {
  if (typeof value !== "object" || value === null) return;
  if (depthLeft === 0) throw new Refusal(400, "The request is nested too deeply.");
  left.objects -= 1;
  if (left.objects < 0)
    throw new Refusal(400, `The request holds more than ${MOST_OBJECTS} objects and lists.`);
  const forbidden = forbiddenNames.find((name) => Object.hasOwn(value, name));
  if (forbidden) throw new Refusal(400, `No member may be called "${forbidden}".`);
  for (const member of Object.values(value)) mustBeTame(member, depthLeft - 1, left);
}
