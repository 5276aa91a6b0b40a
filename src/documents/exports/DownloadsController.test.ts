/*
 * Tests ordering, polling and fetching of exports with a hand-driven clock and answers set per
 * test. The POST to "export/pdf/" places an order, and PUTs to "export/" ask about it, so counting
 * PUTs counts polls. Time passes only through `pass`, which also lets pending answers arrive. The
 * list of downloads is shared by the tests and therefore emptied after each one.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ManualClock, setClock } from "../../base/dates/clock";
import { app } from "../../core/app";
import { Account } from "../../core/session/Account";
import type { CurrentUser } from "../../core/session/CurrentUser";
import { storedUser } from "../../core/session/storedUser";
import { answerRequests } from "../../core/testing/answerRequests";
import { Downloads } from "../../data/downloads/Downloads";
import { saveFile } from "../../ui/saveFile";
import { UI } from "../../ui/UI";
import type { ExportJob } from "../screens";
import { DownloadsController } from "./DownloadsController";

// Vitest moves this call above the imports, so the controller already receives the fake.
vi.mock("../../ui/saveFile", () => ({ saveFile: vi.fn() }));
const clock = new ManualClock();
const ghost = vi.spyOn(UI, "ghostMsg").mockImplementation(() => undefined);
vi.spyOn(Account, "ensureLogin").mockResolvedValue(undefined as never);
vi.spyOn(Account, "isLoggedIn").mockReturnValue(true);
const pdf: ExportJob = { kind: "pdf", body: { formIds: ["f"] }, icon: "file-pdf", description: "A" };
/**
 * Has no link, so createJob can't take two such answers for the same file.
 */
const waiting = { body: { ready: false } };
let downloads: DownloadsController;

beforeEach(() => setClock(clock));
// Ending the controller first stops its polling before the records go. They are copied because
// removing changes the list being read.
afterEach(() => {
  downloads.end();
  Downloads.remove([...Downloads.records]);
  setClock();
  vi.unstubAllGlobals();
});

/** Lets time pass, and the answers to what was sent arrive. */
async function pass(milliseconds: number): Promise<void> {
  await clock.advance(milliseconds);
  // A real timer of zero length lets the pending promise chains run on after the clock has moved.
  await new Promise((resolve) => setTimeout(resolve));
}

/**
 * The stored user is replaced before the event, because the listeners compare the owner while
 * handling it.
 */
function signIn(userId?: string): void {
  const user = { userId } as CurrentUser;
  vi.spyOn(storedUser, "get").mockReturnValue(user);
  app.fire("userchange", true, user);
}

/**
 * The returned function counts the polls so far. On return the order has been answered and the
 * first poll sent.
 */
async function order(poll: Parameters<typeof answerRequests>[0][string], jobs = [pdf]) {
  const sent = answerRequests({ "export/pdf/": waiting, "export/": poll });
  downloads = new DownloadsController({ jobs });
  await pass(0);
  return () => sent.filter(({ method }) => method === "PUT").length;
}

// The columns are the answer to a poll, the jobs left and the polls sent after 3000 ms. Passing
// failures are asked about again after the interval. #ask gives up at 401, so the second poll
// there is the request repeated after the login. Being offline or getting an unusable body stops
// the polling but keeps the job, while 404 removes it.
test.each([
  [{ status: 408 }, 1, 2],
  [{ status: 429 }, 1, 2],
  [{ status: 502 }, 1, 2],
  [{ status: 503 }, 1, 2],
  [{ status: 401 }, 1, 2],
  ["offline" as const, 1, 1],
  [{ body: "<html>" }, 1, 1],
  [{ status: 404 }, 0, 1],
])("after %j, %i jobs are left, with %i polls", async (answer, jobs, asked) => {
  const polls = await order(answer);
  await pass(3000);
  expect([Downloads.records.length, polls()]).toEqual([jobs, asked]);
});

test("a job has one poll, however soon its window is reopened, and isn't ordered twice", async () => {
  const polls = await order(waiting);
  downloads.end();
  downloads = new DownloadsController({ jobs: [] });
  downloads.reopen({ jobs: [pdf] });
  await pass(0);
  await pass(3000);
  // One poll came from the first window and one from the second on opening. The reopening adds
  // none, as the job is already being polled. After 3000 ms only the second window asks again,
  // which makes three.
  expect(polls()).toBe(3);
  expect(ghost).toHaveBeenCalledWith("Export is already in progress.");
});

test("a file that is ready gives way to a new one of the same order", async () => {
  await order({ body: { ready: true, link: { url: "old" } } });
  // The new link must differ from the old one, or createJob would drop the answer as already
  // listed. The later poll answers without a link, so "new" stays.
  answerRequests({ "export/pdf/": { body: { ready: false, link: { url: "new" } } }, "export/": waiting });
  downloads.reopen({ jobs: [pdf] });
  await pass(0);
  expect(Downloads.records.map(({ link }) => link?.url)).toEqual(["new"]);
});

test("what meets the end of the session is ordered after the sign-in, and what finds no line when the server is back", async () => {
  const answers: Parameters<typeof answerRequests>[0] = {
    "export/pdf/": { status: 401 },
    "export/": waiting,
  };
  const sent = answerRequests(answers);
  const answerAfterwards = (answer: (typeof answers)[string]) => {
    answers["export/pdf/"] = answer;
  };
  // The login is also ensured before anything is sent, when `sent` is still empty. Only the login
  // after the 401 switches the answer to offline, so two requests are counted below.
  const signIn = async () => void (sent.length && answerAfterwards("offline"));
  vi.mocked(Account.ensureLogin).mockImplementation(signIn as never);
  downloads = new DownloadsController({ jobs: [pdf] });
  await pass(0);
  expect([Downloads.records.length, sent.length]).toEqual([0, 2]);
  vi.mocked(Account.ensureLogin).mockResolvedValue(undefined as never);
  downloads.reopen({ jobs: [pdf] }); // who gets nothing presses again
  await pass(0);
  answerAfterwards(waiting);
  // Both the first order and the repeated one are waiting here. Whichever runs first enters its
  // hash before it awaits anything, so the other is turned away and one job results.
  app.fire("serverback");
  await pass(0);
  expect(Downloads.records).toHaveLength(1);
});

test("jobs without links are two jobs; they wait for their user's next sign-in, and no other user finds them", async () => {
  signIn("one");
  // The bodies differ, and with them the hashes, so neither order counts as a repetition.
  const polls = await order({ status: 401 }, [pdf, { ...pdf, body: {} }]);
  signIn("one");
  await pass(0);
  // Two jobs send two requests each, the second after the login: four at first and four more after
  // the sign-in.
  expect(polls()).toBe(8);
  signIn("another");
  await pass(0);
  expect([Downloads.records.length, polls()]).toEqual([0, 8]);
});

test("nothing is sent in the name of another user who signs in meanwhile", async () => {
  signIn("one");
  const polls = await order(waiting);
  // The user changes without an event, so only the owner checks before sending can notice it. The
  // new order isn't sent, and the waiting poll stops at its next turn.
  vi.spyOn(storedUser, "get").mockReturnValue({ userId: "another" } as CurrentUser);
  await downloads.createJob({ ...pdf, body: {} });
  await pass(3000);
  expect([Downloads.records.length, polls()]).toEqual([1, 1]);
});

test("a file that can't be fetched now stays to be fetched later", async () => {
  // Both run side by side, since the manual clock wouldn't move while the download alone is
  // awaited.
  const download = () => Promise.all([downloads.download(Downloads.records[0]), pass(100)]);
  const ready = { body: { ready: true, link: { url: "/a", expiry: "2100-01-01" } } };
  await order(ready);
  answerRequests({ "export/": "offline" });
  await download();
  // The renewal fails, so download returns before saving or removing anything.
  expect([Downloads.records.length, vi.mocked(saveFile).mock.calls]).toEqual([1, []]);
  answerRequests({ "export/": ready });
  await download();
  expect([Downloads.records.length, vi.mocked(saveFile).mock.calls]).toEqual([0, [["/a"]]]);
});

test("an expired link isn't opened, and the last job takes the window with it", async () => {
  await order({ body: { ready: true, description: "a.pdf", link: { url: "/a", expiry: "2020-01-01" } } });
  // The server's "a.pdf" doesn't replace the description given with the order.
  expect(Downloads.records[0]).toMatchObject({ description: "A", icon: "&#xf1c1" });
  // An expired link skips the renewal, but the job is still removed, and an empty list ends the
  // window.
  await downloads.download(Downloads.records[0]);
  expect(ghost).toHaveBeenCalledWith("Link expired.");
  expect(downloads.ended.aborted).toBe(true);
});
