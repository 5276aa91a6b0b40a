/*
 * Checks `FetchApiService` together with the real token, session and error handling; just `fetch`
 * and the final error handler are replaced. Each test puts its answers into `answers` by path,
 * calls `api`, and then looks at what reached `fetched` or `raised`. The service and the token
 * outlive a single test, so the shared state is reset before each one.
 */
import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import { handleErrorsWith } from "../../base/events/raise";
import { reportFailure } from "../../base/events/reportFailure";
import { hookAllRequests } from "../../core/requests/hookAllRequests";
import { antiForgeryToken } from "../../core/session/AntiForgeryToken";
import { storedUser } from "../../core/session/storedUser";
import { Config } from "../../core/settings/Config";
import { resetStore } from "../store/store";
import { FetchApiService } from "./FetchApiService";

const fetched = vi.fn<(url: string, options: RequestInit) => Promise<Response>>();
const raised = vi.fn();
const api = new FetchApiService();
/**
 * Functions rather than finished responses, because the body of a `Response` can be read only
 * once.
 */
let answers: Record<string, () => Response>;

const json = (body: unknown, status = 200) =>
  new Response(JSON.stringify(body), { status, statusText: "Said so" });
/**
 * Cuts off the base address and the query, so a call reads like "GET tag".
 */
const sent = () =>
  fetched.mock.calls.map(([url, { method }]) => `${method} ${url.replace(Config.apiUrl, "").split("?")[0]}`);

beforeAll(() => {
  hookAllRequests();
  handleErrorsWith(raised);
});

beforeEach(() => {
  resetStore();
  antiForgeryToken.drop();
  raised.mockClear();
  // A path without an entry in `answers` makes the call reject, as undefined can't be called.
  fetched
    .mockReset()
    .mockImplementation(async (url) => answers[url.replace(Config.apiUrl, "").split("?")[0]]());
  vi.stubGlobal("fetch", fetched);
  answers = { "account/xsrf": () => new Response("token"), tag: () => json([{ tagId: "1" }]) };
});

test("requests wait for one token and carry who is signed in", async () => {
  storedUser.replace({ userId: "u1", tenantId: "t1", partnerId: "" });
  const [first] = await Promise.all([api.get({ path: "/tag" }), api.post({ path: "/tag", data: { a: 1 } })]);
  expect(first).toMatchObject({ status: 200, data: [{ tagId: "1" }] });
  expect(sent()).toEqual(["GET account/xsrf", "GET tag", "POST tag"]);
  // The third call is the POST: the token came first, then the GET.
  const [, { headers, body, credentials }] = fetched.mock.calls[2];
  expect(Object.fromEntries(headers as Headers)).toMatchObject({
    "content-type": "application/json",
    "x-app-tenant": "t1",
    "x-app-version": "5.0.2",
    "x-xsrf-token": "token",
  });
  expect([body, credentials]).toEqual(['{"a":1}', "include"]);
});

test("an error page is no token, and the next request fetches it again", async () => {
  answers["account/xsrf"] = () => new Response("<h1>Down</h1>", { status: 503 });
  await expect(api.get({ path: "/tag" })).rejects.toMatchObject({ response: { status: 503 } });
  answers["account/xsrf"] = () => new Response("<h1>Down</h1>");
  await expect(api.get({ path: "/tag" })).rejects.toThrow();
  answers["account/xsrf"] = () => new Response("token");
  await api.get({ path: "/tag" });
  api.unsetXsrfToken();
  await api.get({ path: "/tag" });
  // One fetch for the 503, one for the page sent with status 200, one for the good token and one
  // after `unsetXsrfToken`.
  expect(sent().filter((request) => request === "GET account/xsrf")).toHaveLength(4);
});

test("shared requests that are on their way make one round trip, each with its own copy", async () => {
  const request = { path: "/tag", share: true };
  // The two GETs join under one key. The method is part of that key, so the POST travels on its
  // own although it may be shared.
  const [a, b] = await Promise.all([api.get(request), api.get(request), api.post(request)]);
  expect(a.data).toEqual(b.data);
  expect(a.data).not.toBe(b.data);
  // The earlier round trip is over and its entry gone, so this goes to the server: sharing is no
  // cache.
  await api.get(request);
  expect(sent()).toEqual(["GET account/xsrf", "GET tag", "POST tag", "GET tag"]);
});

test("a failure is left to the caller, and reported once when nobody handles it", async () => {
  answers.tag = () => json({ message: "No such tag" }, 404);
  const error = await api.get({ path: "/tag" }).catch((reason) => reason);
  expect(error).toMatchObject({ message: "404 Said so", response: { status: 404 } });
  expect(raised).not.toHaveBeenCalled();
  reportFailure(error);
  // The same error object a second time must not reach the handler again.
  reportFailure(error);
  expect(raised).toHaveBeenCalledOnce();
});

test("no connection, and an answer that can't be read, are failures", async () => {
  answers.tag = () => new Response("<html>");
  await expect(api.get({ path: "/tag" })).rejects.toThrow();
  answers.tag = () => {
    throw new TypeError("Failed to fetch");
  };
  await expect(api.get({ path: "/tag" })).rejects.toMatchObject({ response: { status: 0 } });
  // A 204 must be built with a null body, or the constructor throws. "none" is what lets the empty
  // answer pass.
  answers.tag = () => new Response(null, { status: 204 });
  expect((await api.delete({ path: "/tag", responseType: "none" })).data).toBeUndefined();
});

test("parameters: lists repeat their name, empty ones are left out", () => {
  const params = { search: "", none: null, formId: ["a", "b c"] };
  // The question mark already in the path isn't doubled, and either encoding of the space will do.
  expect(api.addQueryParams("/taskevent?", params)).toMatch(/^\/taskevent\?formId=a&formId=b(\+|%20)c$/);
  expect(api.addQueryParams("/tag", { search: "" })).toBe("/tag");
});
