/*
 * Takes the session through signing in, switching, renewing and signing out, with a stubbed
 * network, a manual clock and the user in local storage. The setup installs the hooks and a root
 * from which the sign-in window can open, and `events` records what is fired, in order. Stored
 * user and device owner are reset before each test, but the anti-forgery token is not: a test that
 * needs it gone drops it. Windows stay open across tests too, so whoever opens one has to close
 * it.
 */
import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import { ManualClock, setClock } from "../../base/dates/clock";
import { handleErrorsWith } from "../../base/events/raise";
import { deviceOwner } from "../../base/page/deviceOwner";
import { openFrom, ViewController, view } from "../../ui/screens";
import { openWindows } from "../../ui/screens/openWindows";
import { UI } from "../../ui/UI";
import { app } from "../app";
import { hookAllRequests } from "../requests/hookAllRequests";
import { Request } from "../requests/Request";
import { answerRequests } from "../testing/answerRequests";
import { loadLayerStandIn } from "../testing/loadLayerStandIn";
import { Account } from "./Account";
import { antiForgeryToken } from "./AntiForgeryToken";
import { CurrentUser } from "./CurrentUser";
import { presentOwner } from "./presentOwner";
import { storedUser } from "./storedUser";

const clock = new ManualClock();
/**
 * 24 hours on the manual clock, not the real one, so the profile counts as signed in whenever the
 * tests run.
 */
const tomorrow = new Date(clock.now() + 86_400_000).toISOString();
const profile = { userId: "U1", userName: "minh@vexo.example", tenantId: "T1", timeout: tomorrow };
const events: string[] = [];
const raised = vi.fn();

class LoginController extends ViewController<undefined, boolean> {}
class Root extends ViewController {}

beforeAll(async () => {
  setClock(clock);
  handleErrorsWith(raised);
  hookAllRequests();
  await loadLayerStandIn();
  // Draws nothing: the tests work the window through its controller, by `close(true)` or `end()`.
  const Login = view(LoginController, () => null);
  openFrom({ "vexo-login": async () => ({ default: Login }) }, new Root(undefined));
  // Registered once for all tests; in `beforeEach` the listeners would pile up and each event
  // would be recorded several times.
  for (const name of ["login", "logout", "login-redirects-completed"] as const)
    app.on(name, () => void events.push(name));
});

beforeEach(() => {
  localStorage.clear();
  deviceOwner.changeTo("");
  // Emptied in place, because the listeners hold on to this very array.
  events.length = 0;
  vi.clearAllMocks();
});

test("signing in keeps the user, holds a fresh token and tells everybody", async () => {
  const sent = answerRequests({ "account/login/": { body: profile }, "account/logout/": { body: {} } });
  await Account.login("minh@vexo.example", "secret");
  expect(sent[0].body).toEqual({ userName: "minh@vexo.example", password: "secret" });
  // The order matters: "login" comes first, and the redirects are completed after it.
  expect(events).toEqual(["login", "login-redirects-completed"]);
  expect(JSON.parse(localStorage.getItem("User-1") ?? "")).toMatchObject({ ...profile, usesAD: false });
  expect(Account.isLoggedIn()).toBe(true);

  await Account.logout();
  // The sign-out is the second entry and already carries the token that came with the sign-in.
  expect(sent[1].headers.get("X-XSRF-Token")).toBe("token");
  expect(Account.isLoggedIn()).toBe(false);
  // The stored user outlives the sign-out, so `getUser()` being set doesn't mean that somebody is
  // signed in; `isLoggedIn()` tells that.
  expect(Account.getUser()?.userName).toBe("minh@vexo.example");
  expect(events.at(-1)).toBe("logout");
});

test("a refused sign-out leaves the user signed in", async () => {
  storedUser.replace(profile);
  answerRequests({ "account/logout/": { status: 500 } });
  await expect(Account.logout()).rejects.toThrow();
  expect(Account.isLoggedIn()).toBe(true);
});

test("an error page in place of a profile leaves the user as it was", async () => {
  storedUser.replace(profile);
  // A `Response` has status 200 unless told otherwise, so only the body shows that this is no
  // profile.
  vi.stubGlobal("fetch", async () => new Response("<h1>Down for maintenance</h1>"));
  await expect(Account.login("minh@vexo.example", "secret")).rejects.toThrow();
  expect(raised).toHaveBeenCalledOnce();
  expect([Account.getUser()?.userId, events]).toEqual(["U1", []]);
});

// The clock stands at 1 January 2026. In the first row the new session would have ended the day
// before; in the others the server's time is two days behind the device's, or a year ahead of it.
test.each([
  ["weeks ahead", { timeout: "2025-12-31T00:00:00.000Z" }],
  ["days ahead", { serverTime: "2025-12-30T00:00:00.000Z" }],
  ["a year behind", { serverTime: "2027-01-01T00:00:00.000Z" }],
])("a device that is %s is told of its wrong date, and doesn't count as signed in", async (_, times) => {
  const alert = vi.spyOn(UI, "alert").mockResolvedValue();
  answerRequests({ "account/login/": { body: { ...profile, ...times } } });
  // Rejected without an error, as the alert has already told the user.
  await expect(Account.login("minh@vexo.example", "secret")).rejects.toBeUndefined();
  expect(alert).toHaveBeenCalledExactlyOnceWith("Wrong Date", expect.stringContaining("01 Jan 2026"));
  // The profile must be judged before it is stored: neither an event nor a user is left behind.
  expect([events, Account.getUser()]).toEqual([[], undefined]);
});

test("all who need a session share one window: they go on with the next sign-in", async () => {
  const success = vi.fn();
  const failure = vi.fn();
  // Callbacks and promise are two ways to wait for the same sign-in, and open one window between
  // them.
  Account.ensureLogin({ success, failure });
  const promised = Account.ensureLogin();
  // The screen is loaded asynchronously, so the window isn't there at once.
  await vi.waitFor(() => expect(openWindows).toHaveLength(1));

  answerRequests({ "account/login/": { body: profile } });
  await Account.login("minh@vexo.example", "secret");
  await promised;
  // Ending the window after the sign-in must not fail those who have already gone on.
  openWindows[0].controller.end();
  await vi.waitFor(() => expect(openWindows).toHaveLength(0));
  // A further "login" must not call `success` again: each waiter is served once.
  app.fire("login");
  expect(success).toHaveBeenCalledOnce();
  expect(failure).not.toHaveBeenCalled();
});

test("what waits for a sign-in has a token when another tab has signed in", async () => {
  antiForgeryToken.drop();
  const promised = Account.ensureLogin();
  await vi.waitFor(() => expect(openWindows).toHaveLength(1));
  answerRequests({});
  // Written straight to the store, as another tab would leave it. `Account.login` doesn't run
  // here, so the token has to be fetched by `ensureLogin` before its promise resolves.
  storedUser.replace(profile);
  app.fire("login");
  await promised;
  expect(antiForgeryToken.held).toBeTruthy();
  // The list of open windows is shared, and the next test expects to find exactly one.
  await openWindows[0].controller.close(true);
});

test("all who wait fail when the window is closed without a sign-in, and nobody is told", async () => {
  const failure = vi.fn();
  Account.ensureLogin({ failure });
  const promised = Account.ensureLogin();
  await vi.waitFor(() => expect(openWindows).toHaveLength(1));
  openWindows[0].controller.end();
  // Turning back is no error: the promise rejects with undefined, `failure` is called, and nothing
  // is raised.
  await expect(promised).rejects.toBeUndefined();
  expect(failure).toHaveBeenCalledOnce();
  expect(raised).not.toHaveBeenCalled();
  expect(Account.hasTurnedBack).toBe(true);
});

test("whoever another tab has signed in is the user at once", () => {
  storedUser.replace(profile);
  // The same object as long as the entry is unchanged, not a new one for each call.
  expect(Account.getUser()).toBe(Account.getUser());
  const entry = JSON.parse(localStorage.getItem("User-1") ?? "");
  // Changed behind the back of `storedUser` and without an event, so the next read has to notice
  // it by itself.
  localStorage.setItem("User-1", JSON.stringify({ ...entry, userId: "U9" }));
  expect([Account.getUser()?.userId, presentOwner()]).toEqual(["U9", "U9,T1,"]);
  localStorage.removeItem("User-1");
  expect([Account.getUser(), presentOwner()]).toEqual([undefined, ""]);
});

test("what one user has begun doesn't go on when another signs in, nor does its answer arrive", async () => {
  // A timeout of 0 lies long past: U0 is known, but no longer signed in.
  storedUser.replace({ ...profile, userId: "U0", timeout: 0 });
  deviceOwner.changeTo("U0,T1,");
  let answer = (_: Response) => {};
  // Hands out `resolve`, so the test decides when the server answers: here, after U1 has signed
  // in.
  vi.stubGlobal("fetch", () => new Promise((resolve) => (answer = resolve)));
  const outcomes = Promise.allSettled([Request.get("tag/"), Account.ensureLogin(), Account.ensureAnyLogin()]);
  await vi.waitFor(() => expect(openWindows).toHaveLength(1));
  answerRequests({ "account/login/": { body: profile } });
  await Account.login("minh@vexo.example", "secret");
  answer(new Response("", { status: 401 }));
  // The request and `ensureLogin` belong to U0 and fail when U1 comes. `ensureAnyLogin` takes
  // whoever signs in.
  expect((await outcomes).map(({ status }) => status)).toEqual(["rejected", "rejected", "fulfilled"]);
  expect(raised).not.toHaveBeenCalled();
  await openWindows[0].controller.close(true);
});

test("an action and a link that meet the end of the session after a reload wait for the sign-in", async () => {
  storedUser.replace(profile);
  // A reload keeps the stored user but loses the token. By the clock the session is still good;
  // only the 401 for the token shows that it has ended.
  antiForgeryToken.drop();
  answerRequests({ "account/xsrf": { status: 401 } });
  const waiting = Promise.all([Account.ensureLogin(), Account.ensureAnyLogin()]);
  await vi.waitFor(() => expect(openWindows).toHaveLength(1));
  answerRequests({ "account/login/": { body: profile } });
  await Account.login("minh@vexo.example", "secret");
  await waiting;
  await openWindows[0].controller.close(true);
});

test("a token that can't be fetched is reported once, and fails whoever needs it", async () => {
  storedUser.replace(profile);
  answerRequests({ "account/login/": { body: profile }, "account/xsrf": { status: 500 } });
  await expect(Account.login("a", "b")).rejects.toThrow("500");
  expect(raised).toHaveBeenCalledOnce();
  // "login" is fired only once the token is there, so listeners never hear of a sign-in that fails
  // at this step.
  expect(events).toEqual([]);
});

test("a token that a silent request needs fails without a notice, but for others who wait for it", async () => {
  storedUser.replace(profile);
  answerRequests({ "account/xsrf": { status: 500 } });
  await expect(antiForgeryToken.ensure({ silent: true })).rejects.toThrow("500");
  expect(raised).not.toHaveBeenCalled();
  // The second caller isn't silent, so the failure they share is reported, and once rather than
  // twice.
  await Promise.allSettled([antiForgeryToken.ensure({ silent: true }), Account.ensureLogin()]);
  expect(raised).toHaveBeenCalledOnce();
});

test("a silent request for the token holds nobody up while it hangs, and serves all once it is answered", async () => {
  // The first call hangs, and each later one makes a new `Response`, since a body can be read only
  // once.
  const fetch = vi.fn(async () => new Response("token")).mockReturnValueOnce(new Promise(() => {}));
  vi.stubGlobal("fetch", fetch);
  antiForgeryToken.drop();
  void antiForgeryToken.ensure({ silent: true });
  expect(await antiForgeryToken.ensure()).toBe("token");
  antiForgeryToken.drop();
  await antiForgeryToken.ensure({ silent: true });
  await antiForgeryToken.ensure();
  // One call hung, one served the caller who wasn't silent, and one came after the second
  // `drop()`. The last `ensure()` found the token held and sent nothing.
  expect(fetch).toHaveBeenCalledTimes(3);
});

test("a silent request that another has overtaken gets its token as soon as its own is answered", async () => {
  // The other way round: the first call is answered and all later ones hang, so `silent` can only
  // end through its own.
  vi.stubGlobal("fetch", vi.fn(() => new Promise(() => {})).mockResolvedValueOnce(new Response("token")));
  antiForgeryToken.drop();
  const silent = antiForgeryToken.ensure({ silent: true });
  void antiForgeryToken.ensure();
  await silent;
  expect(antiForgeryToken.held).toBe("token");
  antiForgeryToken.drop();
});

test("another tenant keeps the way of signing in", async () => {
  // The answer to the switch doesn't contain `usesAD`; it has to be carried over from the user
  // before.
  storedUser.replace({ ...profile, usesAD: true });
  const sent = answerRequests({ "account/switch": { body: { ...profile, tenantId: "T2" } } });
  await Account.switch("T2");
  expect(sent[0].body).toEqual({ tenantId: "T2" });
  expect(Account.getUser()).toMatchObject({ tenantId: "T2", usesAD: true });
  expect(events).toEqual(["login"]);
});

test("roles that were given since the sign-in count from the next renewal on", async () => {
  const told = vi.fn();
  // Reads the roles while the event is being fired, which proves that the new user is stored
  // before anybody is told.
  app.on("usersettingschange", () => told(Account.getUser()?.roles));
  storedUser.replace({ ...profile, partnerId: "P1", usesAD: true });
  const sent = answerRequests({ "account/switch": { body: { ...profile, roles: ["UserAdmin"] } } });
  await Account.renew();
  expect(sent[0].body).toEqual({ tenantId: "T1", partnerId: "P1" });
  // The same answer again holds no news, so `told` stays at one call.
  await Account.renew({ onlyNews: true });
  expect(told).toHaveBeenCalledExactlyOnceWith(["UserAdmin"]);
  expect([events, Account.getUser()?.usesAD]).toEqual([[], true]);
});

// The app is version 5.0.2. Parts are compared as numbers: 10 is more than 2, although "5.0.10"
// sorts before "5.0.2" as text.
test.each([
  ["5.0.10", 1],
  ["5.0.2", 0],
])("the recommended version %s gives %i notices", async (recommendedVersion, notices) => {
  const alert = vi.spyOn(UI, "alert").mockResolvedValue();
  answerRequests({ "account/login/": { body: { ...profile, recommendedVersion } } });
  await Account.login("a", "b");
  expect(alert).toHaveBeenCalledTimes(notices);
});

// A single word gives its first two letters. Of several, the first and the last give one each, so
// the middle name is passed over, and extra spaces don't count.
test.each([
  ["Minh", "Mi"],
  ["  Ingrid Marie  Solberg ", "IS"],
  ["", ""],
])("the initials of %j are %j", (name, initials) => {
  expect(new CurrentUser({ name }).initials).toBe(initials);
});
