import { setImmediate } from "node:timers/promises";
import type { FastifyInstance, FastifyRequest } from "fastify";
import { Refusal } from "../base/Refusal.ts";

declare module "fastify" {
  interface FastifyContextConfig {
    /** How deep objects and lists may lie in one another in the body. */
    depth?: number;
  }
}

const USUAL_DEPTH = 16;

/** Ten times as many as the largest lists and templates have. An empty one takes twenty times the memory of its text. */
const MOST_OBJECTS = 300_000;

/** Large bodies repeat the same few names. To parse two million different ones takes twenty seconds. */
const MOST_NAMES = 20_000;

/** So much is looked at before others have their turn. */
const PORTION = 500_000;

/** An object with such a member breaks whoever copies it or turns it into a text. */
const forbiddenNames = ["__proto__", "toString"];

/** Reads JSON bodies. An empty one is allowed: clients send the content type with every request. */
export function readJson(app: FastifyInstance): void {
  app.removeContentTypeParser("application/json");
  app.addContentTypeParser(
    "application/json",
    { parseAs: "string" },
    async (request: FastifyRequest, text: string) => {
      const names = await namesIn(text, request.routeOptions.config.depth ?? USUAL_DEPTH);
      const body = parse(text);
      // Names can be written in several ways.
      const forbidden = forbiddenNames.find((name) => names.some((each) => JSON.parse(each) === name));
      if (forbidden) throw new Refusal(400, `No member may be called "${forbidden}".`);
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

/**
 * The different names of members in a JSON text, in their quotation marks. What would take long to parse, or much memory,
 * is refused before that.
 */
async function namesIn(text: string, mostDepth: number): Promise<string[]> {
  const names = new Set<string>();
  let [objects, depth, pause] = [0, 0, PORTION];
  for (let at = 0; at < text.length; at++) {
    const sign = text[at];
    if (sign === '"') {
      const end = endOfText(text, at);
      if (isName(text, end)) names.add(text.slice(at, end));
      at = end - 1;
    } else if (sign === "{" || sign === "[") {
      objects += 1;
      depth += 1;
    } else if (sign === "}" || sign === "]") depth -= 1;

    if (depth > mostDepth) throw new Refusal(400, "The request is nested too deeply.");
    if (objects > MOST_OBJECTS)
      throw new Refusal(400, `The request holds more than ${MOST_OBJECTS} objects and lists.`);
    if (names.size > MOST_NAMES)
      throw new Refusal(400, `The request has more than ${MOST_NAMES} different names for its members.`);
    if (at < pause) continue;
    await setImmediate();
    pause = at + PORTION;
  }
  return [...names];
}

/** Where a text ends that begins here, behind its quotation mark. */
function endOfText(json: string, start: number): number {
  for (let end = json.indexOf('"', start + 1); end >= 0; end = json.indexOf('"', end + 1)) {
    let backslashes = 0;
    while (json[end - 1 - backslashes] === "\\") backslashes += 1;
    if (backslashes % 2 === 0) return end + 1;
  }
  return json.length;
}

function isName(json: string, end: number): boolean {
  while (" \n\r\t".includes(json[end] ?? ":")) end += 1;
  return json[end] === ":";
}
