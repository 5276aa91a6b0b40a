/*
 * Tests the controller of a custom data view without drawing its window: fetch is replaced, and
 * messages are dispatched by hand as if the page in the frame had sent them. An ended controller
 * stands for a closed window.
 */
import { afterEach, expect, test, vi } from "vitest";
import { Account } from "../../core/session/Account";
import { DataViewInfo } from "../../data/dataViews/DataViewInfo";
import { DataViewService } from "../../data/dataViews/DataViewService";
import { CustomViewController } from "./CustomViewController";

afterEach(() => void vi.restoreAllMocks());

function open(customViewBaseUrl: string, status = 200) {
  vi.spyOn(Account, "ensureLogin").mockResolvedValue(undefined as never);
  const text = "{{customViewBaseUrl}}/a {{customViewBaseUrl}}/b";
  const fetch = vi.spyOn(window, "fetch").mockResolvedValue(new Response(text, { status }));
  const dataView = new DataViewInfo({ dataViewId: "v", customViewBaseUrl });
  return { fetch, page: new CustomViewController({ dataView, formIds: [] }) };
}

test("the page is fetched without telling who asks, and learns its own address", async () => {
  const { fetch, page } = open("https://pages.example/$&");
  // "$&" would insert the matched text if the address were a plain replacement string. It comes
  // through unchanged because the controller passes a function.
  await expect.poll(() => page.text).toBe("https://pages.example/$&/a https://pages.example/$&/b");
  const [url, request] = fetch.mock.calls[0];
  expect([url, request?.credentials]).toEqual(["https://pages.example/$&/index.html", "omit"]);
  expect([...new Headers(request?.headers)]).toEqual([]);
  page.end();
});

// The first two addresses are turned down before any request. The third has the application's own
// origin, so it is requested once and fails by its status 404.
test.each([
  ["http://pages.example", 0],
  ["data:text/html,", 0],
  ["/missing", 1],
])("the page at %s closes the window", async (address, requests) => {
  const { fetch, page } = open(address, 404);
  await expect.poll(() => page.ended.aborted).toBe(true);
  expect(fetch).toHaveBeenCalledTimes(requests);
});

test("only the page is heard, and only while its window is open", () => {
  // The query never settles, so only the calls count and no rows are sent.
  const query = vi.spyOn(DataViewService, "query").mockReturnValue(new Promise(() => {}));
  const { page } = open("/chart");
  const frame = document.body.appendChild(document.createElement("iframe"));
  page.frame.current = frame;
  const say = (data: unknown, source = frame.contentWindow) =>
    window.dispatchEvent(new MessageEvent("message", { data, source }));

  say('{"command":"failed"}', window);
  // None of these may end the page: an object instead of a string, text that isn't JSON, and JSON
  // without a command.
  for (const data of [{ command: "failed" }, "failed", "null"]) say(data);
  // Two of the three "ready" are answered; "failed" ends the controller and with it the listener,
  // so the last one goes unheard.
  for (const command of ["ready", "ready", "failed", "ready"]) say(JSON.stringify({ command }));
  expect([query.mock.calls.length, page.ended.aborted]).toEqual([2, true]);
  frame.remove();
});
