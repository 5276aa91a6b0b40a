/*
 * Drives a ChatSupervisor with a real ChatHub and ChatState over a socket that lives in memory,
 * while requests get canned replies. The tests sign in, then change reachability, the line or the
 * account, and let faked time pass. A new socket opens or is cut by what isReachable says at that
 * moment. Module variables gather the calls, attempt times and requests; beforeEach sets them
 * anew.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { app } from "../../core/app";
import { Account } from "../../core/session/Account";
import { answerRequests, type SentRequest } from "../../core/testing/answerRequests";
import { ChatState } from "../state/ChatState";
import { minh } from "../testing/examples";
import { ChatFacade } from "./ChatFacade";
import { ChatHub } from "./ChatHub";
import { ChatSupervisor } from "./ChatSupervisor";

const status = { body: { isEnabled: true, isVideoCallEnabled: true, hasUnread: true } };
/** What the hub has seen, in order. */
let log: string[];
let attemptTimes: number[];
let isReachable: boolean;
let socket: StandInSocket;
let replies: Parameters<typeof answerRequests>[0];
let sent: SentRequest[];
let state: ChatState;
let supervisor: ChatSupervisor;

class StandInSocket extends EventTarget {
  readonly OPEN = 1;
  readyState = 1;

  constructor() {
    super();
    socket = this;
    attemptTimes.push(Date.now());
    // The microtask gives the maker of the socket time to add its listeners before "open" or
    // "close" fires.
    queueMicrotask(() => (isReachable ? this.#open() : this.cut()));
  }

  send(text: string): void {
    const { id, method, args, streams } = JSON.parse(text);
    log.push(method);
    // A streamed call gets its arguments back as items while send still runs; the answer, which
    // ends the stream, follows in a microtask.
    if (streams) for (const item of args) this.#tell({ type: "item", id, item });
    queueMicrotask(() => this.#tell({ type: "answer", id }));
  }

  /**
   * Fires no "close" event, unlike cut: an ordered stop shows only in the log.
   */
  close(): void {
    log.push("stop");
  }

  cut(): void {
    this.readyState = 3;
    this.dispatchEvent(new Event("close"));
  }

  #open(): void {
    this.dispatchEvent(new Event("open"));
    this.#tell({ type: "greeting", connectionId: "1" });
  }

  #tell(message: object): void {
    this.dispatchEvent(new MessageEvent("message", { data: JSON.stringify(message) }));
  }
}

const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds);
const isReady = () => state.getItem("chatIsReady");
const secondsBetweenAttempts = () =>
  attemptTimes.slice(1).map((time, index) => Math.round((time - attemptTimes[index]) / 1000));

async function signIn(tenantId = "own"): Promise<void> {
  await supervisor.onLoggedInStateChanged(true, "me", tenantId);
  // Longer than the 100 ms for which the supervisor folds changes of chatAvailable, so the connect
  // run has begun and its first attempt, without delay, is over.
  await pass(150);
}

beforeEach(async () => {
  // Out of reach, the socket of this first start is cut at once, so a test begins without a
  // connection.
  [log, attemptTimes, isReachable] = [[], [], false];
  const hub = new ChatHub({ url: "http://localhost/hub", socketOptions: { WebSocket: StandInSocket } });
  await hub.start(); // its code loads in real time
  [attemptTimes, isReachable] = [[], true];
  // With Date faked too, attemptTimes measures the time passed. queueMicrotask stays real, so the
  // socket answers without a timer.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "Date"] });
  vi.spyOn(Account, "ensureLogin").mockResolvedValue(undefined as never);
  vi.spyOn(Account, "isLoggedIn").mockReturnValue(true);
  replies = { "chat/status": status };
  sent = answerRequests(replies);
  state = new ChatState();
  supervisor = new ChatSupervisor(state, new ChatFacade(hub));
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("signing in joins the groups; signing out leaves them before the hub stops", async () => {
  await signIn();
  expect([isReady(), state.getItem("unreadMessages")]).toEqual([true, true]);
  expect(state.getItem("videoCallAvailable")).toBe(false); // Node has no camera
  await supervisor.onLoggedInStateChanged(false, "me", "own");
  await pass(150);
  expect([log, isReady()]).toEqual([["JoinUserHubGroups", "LeaveUserHubGroups", "stop"], false]);
});

test("a hub out of reach is tried four times, then at long, uneven intervals, and once the server answers", async () => {
  isReachable = false;
  await signIn();
  await pass(400_000);
  const pauses = secondsBetweenAttempts();
  expect([pauses.slice(0, 3), isReady()]).toEqual([[2, 10, 30], false]);
  // The short delays end after 42 seconds; in the 358 left, about five pauses near 60 seconds fit.
  // Their length varies, hence a lower bound.
  expect(pauses.length).toBeGreaterThan(6);
  for (const pause of pauses.slice(3)) expect(Math.abs(pause - 60)).toBeLessThanOrEqual(30);

  isReachable = true;
  app.fire("serveranswer");
  await pass(50);
  expect(isReady()).toBe(true);
});

test("a page that was opened without the server gets its chat when the server answers", async () => {
  replies["chat/status"] = "offline";
  await expect(supervisor.onLoggedInStateChanged(true, "me", "own")).rejects.toThrow();
  await pass(200);
  replies["chat/status"] = status;
  app.fire("serveranswer");
  await vi.waitUntil(() => sent.length === 2);
  await pass(150);
  expect(isReady()).toBe(true);
});

test("a sign-out calls the waiting attempt off", async () => {
  isReachable = false;
  await signIn();
  await supervisor.onLoggedInStateChanged(false, "me", "own");
  await pass(300_000);
  // The sign-out aborts the run after 100 ms, long before the second attempt is due at 2 seconds.
  // An aborted run plans no later look either.
  expect(attemptTimes).toHaveLength(1);
});

test("quick changes are folded into one", async () => {
  await signIn();
  state.setItem("chatAvailable", false);
  await pass(50);
  state.setItem("chatAvailable", true);
  await pass(500);
  // The value is read when the folding ends. By then it is true again, and connectSignal finds the
  // chat ready, so nothing is left or joined.
  expect(log).toEqual(["JoinUserHubGroups"]);
});

test("another company starts with a new connection and nothing of the one before", async () => {
  await signIn();
  state.setItem("users", minh);
  await signIn();
  expect(state.getItem("users")).toHaveLength(1);
  await signIn("other");
  expect(log).toEqual(["JoinUserHubGroups", "LeaveUserHubGroups", "stop", "JoinUserHubGroups"]);
  expect([state.getItem("users"), state.getItem("currentTenantId"), isReady()]).toEqual([[], "other", true]);
});

test("offline, the hub stops without a word; the latest sign-in is handled once online", async () => {
  await signIn();
  supervisor.setOnline(false);
  await signIn("second");
  await signIn("third");
  // The groups are left only while online, so "stop" stands alone. Offline sign-ins send no
  // request, and "third" replaces "second" as the unhandled change.
  expect([log, sent.length, isReady()]).toEqual([["JoinUserHubGroups", "stop"], 1, false]);
  supervisor.setOnline(true);
  await vi.waitUntil(isReady);
  expect([state.getItem("currentTenantId"), sent.length]).toEqual(["third", 2]);
});

test("after a lost line the groups are joined again, also when the socket has given up", async () => {
  await signIn();
  socket.cut();
  expect(isReady()).toBe(false);
  await pass(50);
  expect([log, isReady()]).toEqual([["JoinUserHubGroups", "JoinUserHubGroups"], true]);

  [attemptTimes, isReachable] = [[], false];
  socket.cut();
  await pass(43_000);
  isReachable = true;
  await pass(2000);
  // Attempts fall at 0, 2, 12 and 42 seconds, then the connection closes. The supervisor's new run
  // tries at once, the pause of 0, and again at 44, a second after the server is back.
  expect([secondsBetweenAttempts(), isReady()]).toEqual([[2, 10, 30, 0, 2], true]);
});

test("a stream yields its items and ends; no kind of call passes for done without a connection", async () => {
  const { signal: hub } = supervisor.api;
  await signIn();
  const reader = (await hub.stream("Echo", "a", "b")).getReader();
  const read = await Promise.all([reader.read(), reader.read(), reader.read()]);
  expect(read.map(({ value, done }) => value ?? done)).toEqual(["a", "b", true]);

  isReachable = false;
  socket.cut();
  await expect(hub.send("Echo")).rejects.toThrow("not connected");
  // Here stream itself resolves; the failure comes with the first read.
  await expect((await hub.stream("Echo")).getReader().read()).rejects.toThrow("not connected");
});
