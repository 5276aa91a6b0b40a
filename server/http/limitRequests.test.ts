import Fastify from "fastify";
import { expect, onTestFinished, test } from "vitest";
import type { Caller } from "../session/Caller.ts";
import { limitRequests } from "./limitRequests.ts";

test("however many requests a user sends, ten are under way, and nobody else waits for them", async () => {
  const app = Fastify();
  onTestFinished(() => app.close());
  app.addHook("onRequest", async (request) => {
    request.caller = { userId: String(request.headers.user) } as Caller;
  });
  limitRequests(app);
  let running = 0;
  let goOn = () => {};
  const signal = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  app.get("/", async ({ headers }) => {
    running += 1;
    if (headers.user === "greedy") await signal;
    return "done";
  });
  await app.listen();
  const ended = new AbortController();
  const get = (user: string) => fetch(app.listeningOrigin, { headers: { user }, signal: ended.signal });
  const greedy = Array.from({ length: 30 }, () => get("greedy").catch(() => undefined));
  await expect.poll(() => running).toBe(10);
  expect((await get("modest")).status).toBe(200);
  expect(running).toBe(11);
  // Whoever leaves gives the turns back.
  ended.abort();
  await Promise.all(greedy);
  goOn();
  const answer = await fetch(app.listeningOrigin, { headers: { user: "greedy" } });
  expect(answer.status).toBe(200);
});
