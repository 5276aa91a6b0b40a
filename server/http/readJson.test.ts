/*
 * Sends JSON bodies through the parser to a route that echoes them. The status decides how
 * `expected` is read: as the whole body after a 200, else as part of the refusal's message.
 */
import Fastify from "fastify";
import { expect, test } from "vitest";
import { readJson } from "./readJson.ts";

const many = (count: number, write: (place: number) => string) =>
  Array.from({ length: count }, (_, at) => write(at));

// Refused counts lie just past their limits: 17 levels against 16, 300,000 objects plus the list
// around them, 20,001 names against 20,000. The long list has 550,001 characters, so the scan
// pauses once, past 500,000, and must go on rightly.
test.each([
  ["signs within texts", '{"a": "\\\\", "b{": ["}]\\""] }', { a: "\\", "b{": ['}]"'] }],
  ["nothing", "", {}],
  ["a text", '"a text"', "a text"],
  ["a long list", `[${many(50_000, () => '{"same":1}')}]`, many(50_000, () => "").map(() => ({ same: 1 }))],
  ["half a text", '{"a": "', "readable"],
  ["a forbidden name", '{"\\u005f_proto__": 1}', "__proto__"],
  ["many levels", "[".repeat(17) + "]".repeat(17), "nested"],
  ["too many objects", `[${many(300_000, () => "{}")}]`, "objects"],
  ["too many names", `{${many(20_001, (at) => `"m${at}" : 1`)}}`, "different names"],
])("a body is read, or refused before it holds anybody up: %s", async (_name, payload, expected) => {
  const app = Fastify({ bodyLimit: 2 ** 22 });
  readJson(app);
  app.post("/", async ({ body }) => JSON.stringify(body));
  const headers = { "content-type": "application/json" };
  const { statusCode, body } = await app.inject({ method: "POST", url: "/", payload, headers });
  if (statusCode === 200) expect(JSON.parse(body)).toEqual(expected);
  else expect(JSON.parse(body).message).toContain(expected);
});
