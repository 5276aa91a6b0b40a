/*
 * Runs limitRequests on a server that really listens, since turns end with what happens on the
 * connection. One test fills the ten turns of a user, checks that another user still gets through,
 * and that aborted requests free their turns. The other leaves twelve connections of one user
 * stuck and checks that one more request is answered.
 */
import { once } from "node:events";
import { connect } from "node:net";
import Fastify, { type FastifyInstance } from "fastify";
import { expect, onTestFinished, test } from "vitest";
import type { Caller } from "../session/Caller.ts";
import { limitRequests } from "./limitRequests.ts";

function startApp(): FastifyInstance {
  const app = Fastify({ forceCloseConnections: true });
  onTestFinished(() => app.close());
  app.addHook("onRequest", async (request) => {
    request.caller = { userId: String(request.headers.user) } as Caller;
  });
  // Has to come before the routes: its onRoute hook wraps only the handlers of routes added later.
  limitRequests(app);
  return app;
}

test("however many requests a user sends, ten are under way, and nobody else waits for them", async () => {
  const app = startApp();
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
  // The ten that are held and the modest one: running is never counted down.
  expect(running).toBe(11);
  // Whoever leaves gives the turns back.
  ended.abort();
  await Promise.all(greedy);
  goOn();
  const answer = await fetch(app.listeningOrigin, { headers: { user: "greedy" } });
  expect(answer.status).toBe(200);
});

test.each([
  ["doesn't take its answers", "GET /long"],
  ["doesn't send its files", "POST /file"],
  ["waits for what ends late", "GET /late"],
])("a user's device that %s keeps the others of this user waiting for a moment at most", async (_, start) => {
  const app = startApp();
  let begun = 0;
  // Runs before the wrapped handler, so requests that still wait for a turn count, too.
  app.addHook("preHandler", async () => {
    begun += 1;
  });
  // Hands the body on unread, so an upload is still incomplete at its handler and takes no turn.
  app.addContentTypeParser("*", async (_: unknown, body: unknown) => body);
  app.get("/", async () => "done");
  const long = Buffer.alloc(10_000_000);
  app.get("/long", async () => long);
  app.post("/file", ({ raw }) => once(raw, "end"));
  app.get("/late", { config: { late: true } }, ({ raw }) => once(raw, "close"));
  await app.listen({ port: 0, host: "localhost" });
  const { port } = new URL(app.listeningOrigin);
  const length = start.startsWith("POST") ? "content-type: image/png\r\ncontent-length: 1000\r\n" : "";
  for (let number = 0; number < 12; number++) {
    // A paused socket reads nothing, so the long answer piles up on the server until its turn is
    // given back after a second.
    const phone = connect(Number(port), "localhost").pause();
    phone.on("error", () => {}); // the server has cut it
    onTestFinished(() => void phone.destroy());
    phone.write(`${start} HTTP/1.1\r\nhost: vexo.example\r\nuser: inspector\r\n${length}\r\n`);
  }
  await expect.poll(() => begun).toBe(12);
  const answer = await fetch(app.listeningOrigin, { headers: { user: "inspector" } });
  expect(answer.status).toBe(200);
});
