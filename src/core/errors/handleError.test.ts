/*
 * Feeds failure reports to handleError and checks where each one ends: in a passing message, an
 * alert, a sign-out, silence, or the log that Errors keeps for the server. What shows something or
 * signs out is stubbed, so the tests read the recorded arguments. One log and one manual clock
 * serve all tests; records and storage are emptied before each, while the clock runs on.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { ManualClock, setClock } from "../../base/dates/clock";
import type { ErrorReport, FailedResponse } from "../../base/events/raise";
import { messageBox } from "../../ui/boxes/messageBox";
import { notice } from "../../ui/boxes/notice";
import { endAllScreens, openWindows } from "../../ui/screens/openWindows";
import { UI } from "../../ui/UI";
import { Account } from "../session/Account";
import { answerRequests } from "../testing/answerRequests";
import { Errors } from "./ErrorLog";
import { handleError } from "./handleError";

const ghostMsg = vi.spyOn(UI, "ghostMsg").mockReturnValue();
const alert = vi.spyOn(UI, "alert").mockResolvedValue();
const setLoggedout = vi.spyOn(Account, "setLoggedout").mockReturnValue();
const clock = new ManualClock();
setClock(clock);

beforeEach(() => {
  // Forgets the recorded calls but keeps the stubbed behaviour, so a test that changes a stub has
  // to put it back.
  vi.clearAllMocks();
  Errors.records.reset();
  // The reset empties memory but not what is stored, which the test of reloading relies on.
  localStorage.clear();
});

const conflict = expect.stringContaining("A newer resource exists already.<br>");

// A message counts as short from 11 to 149 characters of plain text: "Not there" has 9 and gives
// way to the standard words, as do 150 letters, while 149 ampersands pass although their markup is
// 745 characters long.
test.each<[Partial<FailedResponse>, unknown[]]>([
  [{ status: 0 }, ["No internet connection. Are you online?"]],
  [
    { status: 400, responseText: '{"errors":{"name":["Too long","Not unique"]}}' },
    ["Bad Request", "Too long<br>Not unique<br>"],
  ],
  [
    { status: 400, responseText: '{"ModelState":{"a":["A"],"b":["B"]},"title":"T"}' },
    ["Bad Request", "A<br>B<br>"],
  ],
  [{ status: 400, responseText: '{"title":"Bad <b>"}' }, ["Bad Request", "Bad &lt;b&gt;"]],
  [{ status: 400, responseText: '"Just a text"' }, ["Bad Request", "Just a text"]],
  [{ status: 400, responseBytes: new TextEncoder().encode('{"Message":"No"}') }, ["Bad Request", "No"]],
  [{ status: 403 }, ["Forbidden", "Please contact your administrator."]],
  [{ status: 404, responseText: "Not there" }, ["Resource not found."]],
  [{ status: 404, responseText: "There is no such template" }, ["There is no such template"]],
  [{ status: 409, responseText: "x".repeat(150) }, ["Conflict", conflict]],
  [{ status: 409, statusText: "Locked by Minh" }, ["Conflict", "Locked by Minh"]],
  [{ status: 409, responseText: "&".repeat(149) }, ["Conflict", "&amp;".repeat(149)]],
  [{ status: 423 }, ["Resource is locked or read-only."]],
  [{ status: 423, responseText: "Somebody is editing it" }, ["Somebody is editing it"]],
  [
    { status: 429, responseText: '{"message":"Try again in 15 min."}' },
    ["Please Wait", "Try again in 15 min."],
  ],
  [{ status: 429 }, ["The server is busy. Please try again later."]],
  [{ status: 500, statusText: "Internal Server Error" }, ["Internal Server Error"]],
  [{ status: 500 }, ["Internal Error.<br>We will fix this as soon as possible!"]],
  [{ status: 502, responseText: "<html>" }, ["Bad Internet Gateway", "Please check your network."]],
])("the answer %j is told as %j", (response, notice) => {
  handleError({ response: response as FailedResponse });
  // Both lists are joined so that a second message of either kind fails the row; one argument
  // means a passing message, two an alert with its title.
  expect([...ghostMsg.mock.calls, ...alert.mock.calls]).toEqual([notice]);
  expect(Errors.records.records).toHaveLength(0);
});

test("a lost connection is not told over a notice that says more of it", () => {
  notice.show({ markup: "No internet connection.<br>1 document still to be sent" });
  handleError({ response: { status: 0 } });
  expect(ghostMsg).not.toHaveBeenCalled();
});

test("of several that are refused, each is named", () => {
  const response = { status: 423, responseText: "Somebody is editing it" };
  for (const status of [409, 410, 403, 423])
    handleError({ response: { ...response, status }, options: { about: "Coats & Co" } });
  // The name is escaped on the way, but the message is markup already; escaping it twice would
  // spoil its entities.
  const text = "Coats &amp; Co: Somebody is editing it";
  expect(alert.mock.calls).toEqual(["Conflict", "Not Found", "Forbidden"].map((title) => [title, text]));
  expect(ghostMsg).toHaveBeenCalledExactlyOnceWith(text);
});

test("many requests that are refused for one reason open one box", () => {
  // Real boxes are opened here, since a repeated message is recognised by what is open. The last
  // 403 follows a 502 and still adds none, so four failures make two boxes.
  alert.mockImplementation(async (title, message) => void messageBox({ title, message, buttons: {} }));
  for (const status of [403, 403, 502, 403]) handleError({ response: { status } });
  expect(openWindows).toHaveLength(2);
  alert.mockResolvedValue();
  endAllScreens();
});

test("a refused session signs out, and what only the caller needs to know stays silent", () => {
  handleError({ response: { status: 401 } });
  expect(setLoggedout).toHaveBeenCalledOnce();
  // The 401 has shown its own message, which must not count against the silent statuses.
  ghostMsg.mockClear();
  for (const status of [422, 503, 504]) handleError({ response: { status } });
  expect(ghostMsg).not.toHaveBeenCalled();
  expect(alert).not.toHaveBeenCalled();
});

test("everything else is logged, once for each failure, and outlives the page", async () => {
  const report: ErrorReport = { msg: "It <broke>\n\nhere", url: "main.js", stack: "at main" };
  handleError(report);
  // The timestamps now differ, but they are left out when records are compared, so the repeat adds
  // nothing.
  await clock.advance(1000);
  handleError(report);
  handleError({ response: { status: 418 }, options: { method: "PUT", url: "/api/tea" } });
  expect(logged()).toMatchObject([
    { msg: "It &lt;broke&gt;<br>here", url: "main.js", stack: "at main", version: "5.0.2" },
    { status: 418, httpMethod: "PUT", url: "/api/tea" },
  ]);

  await clock.advance(1);
  Errors.records.reset();
  // Only a 200 that isn't HTML removes records, so the upload within start leaves both to be
  // counted.
  answerRequests({ error: { status: 500 } });
  await Errors.start();
  expect(Errors.records.records).toHaveLength(2);
});

test("the log is sent ten records at a time, every five minutes, until the server has all", async () => {
  const upload = async (answered: number) => {
    await clock.advance(300_000);
    await vi.waitFor(() => expect(sent).toHaveLength(answered));
    await vi.waitFor(() => expect(logged()).toHaveLength(left.shift() ?? 0));
  };
  // What the log holds after each upload: all 13 while offline, 3 once ten are accepted, then
  // none.
  const left = [13, 3, 0];
  const replies: Parameters<typeof answerRequests>[0] = { error: "offline" };
  const sent = answerRequests(replies);
  for (let number = 0; number < 13; number++) handleError({ msg: `Failure ${number}` });
  await upload(1);
  replies.error = {};
  await upload(2);
  expect(logged().map(({ msg }) => msg)).toEqual(["Failure 10", "Failure 11", "Failure 12"]);
  await upload(3);
  // A send that finds the log empty returns without setting a new timer, so no fourth request
  // follows.
  await clock.advance(1_000_000);
  expect(sent.map(({ body }) => (body as unknown[]).length)).toEqual([10, 10, 3]);
  expect(sent[0].headers.has("X-App-Version")).toBe(false);
  expect(localStorage).toHaveLength(0);
});

function logged() {
  return Errors.records.records.map((error) => error.getData());
}
