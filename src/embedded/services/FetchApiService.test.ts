import { beforeEach, expect, test, vi } from "vitest";
import { resetStore, store } from "../store/store";
import { FetchApiService } from "./FetchApiService";

const fetched = vi.fn<(url: string, options: RequestInit) => Promise<Response>>();
let answers: Record<string, () => Response>;
let api: FetchApiService;

const json = (body: unknown, status = 200) =>
  new Response(JSON.stringify(body), { status, statusText: "Said so" });
const sent = () =>
  fetched.mock.calls.map(([url, { method }]) => `${method} ${url.replace("https://api.test/", "")}`);

beforeEach(() => {
  resetStore();
  fetched.mockReset().mockImplementation(async (url) => answers[new URL(url).pathname]());
  vi.stubGlobal("fetch", fetched);
  answers = { "/account/xsrf": () => new Response("token"), "/tag": () => json([{ tagId: "1" }]) };
  api = new FetchApiService({ version: "5.0.2" }, { API_URL: "https://api.test/", NODE_ENV: "test" });
});

test("requests wait for one token and carry who is signed in", async () => {
  store.currentUser.setUser({ tenantId: "t1", partnerId: "" });
  const [first] = await Promise.all([api.get({ path: "/tag" }), api.post({ path: "/tag", data: { a: 1 } })]);
  expect(first).toMatchObject({ status: 200, data: [{ tagId: "1" }] });
  expect(sent()).toEqual(["GET account/xsrf", "GET tag", "POST tag"]);
  const [, { headers, body, credentials }] = fetched.mock.calls[2];
  expect([...(headers as Headers)]).toEqual([
    ["content-type", "application/json"],
    ["x-app-tenant", "t1"],
    ["x-app-version", "5.0.2"],
    ["x-xsrf-token", "token"],
  ]);
  expect([body, credentials]).toEqual(['{"a":1}', "include"]);
});

test("an error page is no token, and the next request asks again", async () => {
  answers["/account/xsrf"] = () => new Response("<h1>Down</h1>", { status: 503 });
  await expect(api.get({ path: "/tag" })).rejects.toMatchObject({ name: "HTTP_ERROR", status: 503 });
  answers["/account/xsrf"] = () => new Response("<h1>Down</h1>");
  await expect(api.get({ path: "/tag" })).rejects.toMatchObject({ name: "RESPONSE_ERROR" });
  answers["/account/xsrf"] = () => new Response("token");
  await api.get({ path: "/tag" });
  api.unsetXsrfToken();
  await api.get({ path: "/tag" });
  expect(sent().filter((request) => request === "GET account/xsrf")).toHaveLength(4);
});

test("shared requests that are on their way make one round trip, each with its own copy", async () => {
  const request = { path: "/tag", share: true };
  const [a, b] = await Promise.all([api.get(request), api.get(request), api.post(request)]);
  expect(a.data).toEqual(b.data);
  expect(a.data).not.toBe(b.data);
  await api.get(request);
  expect(sent()).toEqual(["GET account/xsrf", "GET tag", "POST tag", "GET tag"]);
});

test.each([
  [json({ message: "No such tag" }, 404), "No such tag"],
  [new Response("Plain words", { status: 404, statusText: "Said so" }), "Plain words"],
  [json(["x"], 404), "Internal Error."],
  [json(null, 404), "Internal Error."],
])("a refusal tells the server's text %#", async (answer, responseText) => {
  answers["/tag"] = () => answer;
  const expected = { name: "HTTP_ERROR", message: "404: Said so", status: 404, responseText };
  await expect(api.get({ path: "/tag" })).rejects.toMatchObject(expected);
});

test("no connection, and an answer that can't be read, are failures without a status", async () => {
  answers["/tag"] = () => new Response("<html>");
  await expect(api.get({ path: "/tag" })).rejects.toMatchObject({ name: "RESPONSE_ERROR", status: 0 });
  answers["/tag"] = () => {
    throw new TypeError("Failed to fetch");
  };
  const expected = { name: "RESPONSE_ERROR", status: 0, message: "Failed to fetch" };
  await expect(api.get({ path: "/tag" })).rejects.toMatchObject(expected);
  answers["/tag"] = () => new Response(null, { status: 204 });
  expect((await api.delete({ path: "/tag", responseType: "none" })).data).toBeUndefined();
});

test("parameters: lists repeat their name, empty ones are left out", () => {
  const params = { search: "", none: null, formId: ["a", "b c"] };
  expect(api.addQueryParams("/taskevent?", params)).toMatch(/^\/taskevent\?formId=a&formId=b(\+|%20)c$/);
  expect(api.addQueryParams("/tag", { search: "" })).toBe("/tag");
});
