/*
 * Runs the request layer end to end over a stubbed network. The hooks go in once for all tests;
 * `answerRequests` then answers by address and hands back a live list of what was sent, so a test
 * can judge outcomes, headers and the reports that reach `raised`. The stored user and the writes
 * given up are module state and outlive a test, so each test that depends on the user stores one
 * first.
 */
import { afterEach, expect, test, vi } from "vitest";
import { ManualClock, setClock } from "../../base/dates/clock";
import { handleErrorsWith } from "../../base/events/raise";
import { naming, RequestError, type RequestOptions } from "../../base/transfer/http";
import { storedUser } from "../session/storedUser";
import { answerRequests } from "../testing/answerRequests";
import { hookAllRequests } from "./hookAllRequests";
import { Request } from "./Request";

const raised = vi.fn();
handleErrorsWith(raised);
// Needed before the first request: the hooks set the headers, and it is their `failed` that
// raises. Without them `raised` would never be called.
hookAllRequests();
// The counts below are exact, so failures of an earlier test must not be left in the mock.
afterEach(() => raised.mockClear());

test("a request returns its parsed body; an empty one will do where nothing is read", async () => {
  answerRequests({ tag: { body: [{ name: "A" }] }, empty: {}, list: { body: '{"ids":[]1,2]}' } });
  expect(await Request.get("tag")).toEqual([{ name: "A" }]);
  expect(await Request.get("list")).toEqual({ ids: [1, 2] });
  // `send` sets `mayBeEmpty` and `delete` gets it by default; a `post` with the same empty body
  // rejects, as the table below shows.
  await Request.send("POST", "empty");
  await Request.delete("empty");
  expect(raised).not.toHaveBeenCalled();
});

test("an answer that comes in parts is whole, wherever they end", async () => {
  const bytes = new TextEncoder().encode('["Névé 🧵"]');
  const parts = new ReadableStream({
    start(controller) {
      // One byte to a part cuts characters in the middle: the emoji alone takes four bytes in
      // UTF-8. Decoding each part by itself would give replacement characters.
      for (const byte of bytes) controller.enqueue(Uint8Array.of(byte));
      controller.close();
    },
  });
  vi.stubGlobal("fetch", async () => new Response(parts));
  expect(await Request.get("tag")).toEqual(["Névé 🧵"]);
});

// An empty body fails only where something is to be read. A page fails even where `mayBeEmpty` is
// set, since it is neither empty nor JSON. `{ ok: true }` is sound JSON, but `naming("tagId")`
// doesn't accept it.
test.each([
  ["a broken body", "[{", () => Request.get("tag")],
  ["an empty body", undefined, () => Request.post("tag")],
  ["a page where nothing is read", "<html>Welcome</html>", () => Request.send("PUT", "tag")],
  ["a page for a deletion", "<html>Welcome</html>", () => Request.delete("tag")],
  ["JSON that names nothing", { ok: true }, () => Request.post({ url: "tag", accepts: naming("tagId") })],
])("a status of 200 with %s is a failure that is reported", async (_, body, request) => {
  answerRequests({ tag: { body } });
  await expect(request()).rejects.toBeInstanceOf(RequestError);
  // Arrays are matched with their length, so this also demands exactly one report. The status
  // stays 200: what failed was the body.
  expect(raised.mock.calls).toMatchObject([[{ response: { status: 200 } }]]);
});

test("a batch tells how each request ended; failures are reported unless they are silent", async () => {
  answerRequests({ a: { body: 1 }, b: { status: 500 }, c: "offline" });
  const eachEnded = vi.fn();
  const outcomes = await Request.batch(
    [{ url: "a" }, { url: "b", method: "POST" }, { url: "c", silentRefresh: true }],
    eachEnded,
  );
  // The order is that of the requests, not the one in which they ended.
  expect(outcomes.map(({ status }) => status)).toEqual(["fulfilled", "rejected", "rejected"]);
  expect(eachEnded).toHaveBeenCalledTimes(3);
  // Two requests failed, but `c` is a `silentRefresh`, which the `failed` hook doesn't raise.
  expect(raised).toHaveBeenCalledOnce();
});

test.each([
  ["the same file", {}, true],
  ["another file", { name: "b.csv" }, false],
  ["the file for another address", { url: "import/2" }, false],
  ["the file for another field", { params: { key: "plan" } }, false],
])("sent after a lost answer, %s: that is the same creation: %o", async (_case, changes, isSame) => {
  const sent = answerRequests({ "import/1": "offline", "import/2": "offline" });
  const upload = async ({ name = "a.csv", ...options }: Partial<RequestOptions> & { name?: string }) => {
    const rawData = new FormData();
    // Without a fixed `lastModified` a `File` takes the present time, and two uploads of the same
    // file could differ by it.
    rawData.append("file", new File(["a,b"], name, { lastModified: 1 }));
    // `options` is spread last, so the `url` of a row replaces "import/1".
    const request = Request.post({ url: "import/1", rawData, once: true, ...options });
    await expect(request).rejects.toBeInstanceOf(RequestError);
  };
  await upload({});
  await upload(changes);
  const [first, second] = sent.map(({ headers }) => headers.get("idempotency-key"));
  expect(first === second).toBe(isSame);
});

// Three parts with 25 seconds after each take 75 in all and still succeed, while a single silence
// of 35 is fatal. The limit applies to the pause between parts, not to the whole answer.
test.each([
  ["a long answer that comes slowly is whole", 25_000, "fulfilled"],
  ["a line that falls silent in it is dead", 35_000, "rejected"],
])("%s", async (_, pause, status) => {
  const clock = new ManualClock();
  setClock(clock);
  const { readable, writable } = new TransformStream<Uint8Array, Uint8Array>();
  const writer = writable.getWriter();
  vi.stubGlobal("fetch", async (_url: string, { signal }: RequestInit) => {
    // A real `fetch` breaks its body off when the signal aborts. The stub has to do the same, or
    // the reader would wait for ever.
    signal?.addEventListener("abort", () => void writer.abort());
    return new Response(readable);
  });
  // Settled from the start, because the rejection comes while the clock is being advanced and
  // would otherwise go unhandled for a while.
  const outcome = Promise.allSettled([Request.get("form/1")]);
  for (const part of ["[1", "2", "]"]) {
    // Not awaited, as a write may settle only once it is read; after an abort it rejects, which is
    // expected here.
    void writer.write(new TextEncoder().encode(part)).catch(() => undefined);
    await clock.advance(pause);
  }
  await writer.close().catch(() => undefined);
  expect((await outcome).map((each) => each.status)).toEqual([status]);
  setClock();
});

test("of very many requests some wait for their turn, and aren't sent in another user's name", async () => {
  storedUser.replace({ tenantId: "T1", userId: "U1" });
  const sent = answerRequests({ a: { body: 1 }, b: "offline" });
  // Even places ask for "b" and fail, odd ones for "a" and succeed. Both ends must free a place,
  // or the first batch would never reach 200.
  const many = Array.from({ length: 200 }, (_, index) => ({ url: index % 2 ? "a" : "b" }));
  const first = Request.batch(many);
  // Read before anything is awaited: this counts what went out in the same turn.
  const atOnce = sent.length;
  await first;
  expect([atOnce < 100, sent.length]).toEqual([true, 200]);

  const second = Request.batch(many);
  // The first `atOnce` requests have gone out for U1 by now. The others find U2 in their turn and
  // are never sent, and even those already answered count as rejected. With 6 sent at once, the
  // list would end at 206.
  storedUser.replace({ tenantId: "T1", userId: "U2" });
  expect((await second).every(({ status }) => status === "rejected")).toBe(true);
  expect(sent).toHaveLength(200 + atOnce);
});

test("a request of another kind doesn't wait for a batch", async () => {
  const sent = answerRequests({ "template/1": {}, "account/logout": {} });
  const batch = Request.batch(Array.from({ length: 200 }, () => ({ url: "template/1" })));
  const atOnce = sent.length;
  const other = Request.send("POST", "account/logout");
  // The sign-out leaves in the same turn, although most of the batch is still waiting.
  expect(sent).toHaveLength(atOnce + 1);
  await Promise.all([batch, other]);
});

test("the server is told which writes nobody waits for any longer, until it has answered", async () => {
  const sent = answerRequests({ tag: "offline", list: {}, busy: { status: 503 } });
  await expect(Request.send("PUT", "tag")).rejects.toBeInstanceOf(RequestError);
  await expect(Request.get("busy")).rejects.toBeInstanceOf(RequestError);
  await Request.send("GET", "list");
  await Request.send("PUT", "list");
  const [held, ...later] = sent.map(({ headers }) => headers);
  const id = held.get("X-Write-Id");
  // The failed PUT's id is named by the GET of "busy". A 503 is no answer, so the GET of "list"
  // names it again; its success clears the id, and the last PUT names nothing.
  expect(later.map((headers) => headers.get("X-Given-Up"))).toEqual([id, id, null]);
});

test("only our own server hears who asks", async () => {
  storedUser.replace({ tenantId: "T1", partnerId: "P1" });
  const sent = answerRequests({ tag: {}, print: {} });
  await Request.send("GET", "tag");
  // An address with a scheme is kept as it is, so it doesn't begin with the API's address and the
  // `before` hook stops after the version.
  await Request.send("POST", "http://printer.local/print");
  expect(sent.map(({ headers }) => headers.get("X-App-Tenant"))).toEqual(["T1", null]);
  expect(sent.map(({ headers }) => headers.get("X-App-Version"))).toEqual(["5.0.2", "5.0.2"]);
});
