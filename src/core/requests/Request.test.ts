import { afterEach, expect, test, vi } from "vitest";
import { handleErrorsWith } from "../../base/events/raise";
import { RequestError } from "../../base/transfer/http";
import { storedUser } from "../session/storedUser";
import { answerRequests } from "../testing/answerRequests";
import { hookAllRequests } from "./hookAllRequests";
import { Request } from "./Request";

const raised = vi.fn();
handleErrorsWith(raised);
hookAllRequests();
afterEach(() => raised.mockClear());

test("a request answers its parsed body, or the whole answer when there is none", async () => {
  answerRequests({ tag: { body: [{ name: "A" }] }, empty: {}, list: { body: '{"ids":[]1,2]}' } });
  expect(await Request.get("tag")).toEqual([{ name: "A" }]);
  expect(await Request.get("empty")).toMatchObject({ status: 200 });
  expect(await Request.get("list")).toEqual({ ids: [1, 2] });
  expect(raised).not.toHaveBeenCalled();
});

test("an unreadable body is a failure, not an answer with nothing in it", async () => {
  answerRequests({ tag: { body: "[{" } });
  await expect(Request.get("tag")).rejects.toBeInstanceOf(RequestError);
  expect(raised.mock.calls).toEqual([[{ msg: "You're trying to decode an invalid JSON String: [{" }]]);
});

test("a batch tells how each request ended; failures are reported unless they are silent", async () => {
  answerRequests({ a: { body: 1 }, b: { status: 500 }, c: "offline" });
  const eachEnded = vi.fn();
  const outcomes = await Request.batch(
    [{ url: "a" }, { url: "b", method: "POST" }, { url: "c", silentRefresh: true }],
    eachEnded,
  );
  expect(outcomes.map(({ status }) => status)).toEqual(["fulfilled", "rejected", "rejected"]);
  expect(eachEnded).toHaveBeenCalledTimes(3);
  expect(raised).toHaveBeenCalledOnce();
});

test("only our own server hears who asks", async () => {
  storedUser.replace({ tenantId: "T1", partnerId: "P1" });
  const sent = answerRequests({ tag: {}, print: {} });
  await Request.get("tag");
  await Request.post("http://printer.local/print");
  expect(sent.map(({ headers }) => headers.get("X-App-Tenant"))).toEqual(["T1", null]);
  expect(sent.map(({ headers }) => headers.get("X-App-Version"))).toEqual(["5.0.2", "5.0.2"]);
});
