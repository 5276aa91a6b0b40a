/*
 * Drives a fresh TransferQueue on a manual clock through its limits, retries, patience and
 * cancelling. Some transfers settle when a test says so, others fail by the clock until the line
 * is back. What is checked is the order of starts, the reports, and how and when each promise
 * ends.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { ManualClock, setClock } from "../../base/dates/clock";
import { type Answer, RequestError } from "../../base/transfer/http";
import { type ReportProgress, TransferQueue } from "./Queue";

let clock: ManualClock;
let queue: TransferQueue;

beforeEach(() => {
  clock = new ManualClock();
  setClock(clock);
  queue = new TransferQueue();
});

const offline = new RequestError({ status: 0 } as Answer, { url: "" });

/** Transfers that end when the test wants. */
function transfers(count: number, progress?: ReportProgress) {
  const started: number[] = [];
  const ends: ((error?: unknown) => Promise<void>)[] = [];
  const outcomes = Array.from({ length: count }, (_, index) => {
    const run = () =>
      new Promise<number>((resolve, reject) => {
        started.push(index);
        // Each attempt replaces this function, so it settles the latest one; the clock step then
        // gives the queue time to react.
        ends[index] = async (error) => {
          if (error) reject(error);
          else resolve(index);
          await clock.advance(0);
        };
      });
    // Turns a failure into a value, so that outcomes of both kinds can be awaited together.
    return queue.push(run, progress).catch((reason) => reason);
  });
  return { started, ends, outcomes };
}

test("four run at a time, the others in their order; one that throws frees its place", async () => {
  const { started, ends, outcomes } = transfers(6);
  expect(started).toEqual([0, 1, 2, 3]);
  const failure = new Error("broken");
  await ends[1](failure);
  expect(started).toEqual([0, 1, 2, 3, 4]);
  await ends[0]();
  expect(started).toEqual([0, 1, 2, 3, 4, 5]);
  expect(await Promise.all(outcomes.slice(0, 2))).toEqual([0, failure]);
});

test("without a connection a transfer is tried again last, with fewer at a time for two minutes", async () => {
  const { started, ends, outcomes } = transfers(5);
  // Each failure goes to the end of the queue and lowers the limit: 4, 3, 2, 1. With one transfer
  // still running nothing new starts. The fourth failure meets a limit of 1 and is final, which
  // frees the place for transfer 4, ahead of the three repeated ones.
  for (const index of [0, 1, 2]) await ends[index](offline);
  expect(queue.connectionLimit).toBe(1);
  expect(started).toEqual([0, 1, 2, 3]);
  await ends[3](offline);
  expect(await outcomes[3]).toBe(offline);
  expect(started).toEqual([0, 1, 2, 3, 4]);

  await clock.advance(120_000);
  expect(queue.connectionLimit).toBe(4);
  expect(started).toEqual([0, 1, 2, 3, 4, 0, 1, 2]);
  for (const index of [0, 1, 2, 4]) await ends[index]();
  expect(await Promise.all(outcomes)).toEqual([0, 1, 2, offline, 4]);
});

/** Pushes transfers that find no line until the given time, and returns how each of them ends, and when. */
function onLostLine(count: number, until: number, progress?: ReportProgress) {
  const start = clock.now();
  const run = async () => {
    if (clock.now() - start < until) throw offline;
    return "sent";
  };
  const tell = (outcome: unknown) => [outcome, Math.round((clock.now() - start) / 1000)];
  return Array.from({ length: count }, () => queue.push(run, progress).then(tell, tell));
}

test("who can cancel it waits half a minute for a lost line, and no longer; all others are told at once", async () => {
  const reports: unknown[] = [];
  const note = (report: unknown) => void reports.push(report);
  const waiting = onLostLine(6, 20_000, note);
  // Having no progress callback, it needn't sit out the pause and overtakes the six; the limit is
  // down to 1 by then, so its failure is final.
  const [other] = onLostLine(1, 20_000);
  await clock.advance(500);
  expect(await other).toEqual([offline, 0]);
  await clock.advance(20_000);
  expect(await Promise.all(waiting)).toEqual(Array(6).fill(["sent", 20]));
  expect(reports.join("")).toBe("++++++------");

  const lost = onLostLine(6, Number.POSITIVE_INFINITY, note);
  // Tries come a second apart. The one at 30 seconds is no longer within the patience, and the
  // other five then fail on their next try, without another pause.
  await clock.advance(31_000);
  expect(await Promise.all(lost)).toEqual(Array(6).fill([offline, 30]));
  expect(queue.connectionLimit).toBe(1);
});

test("who cancels while the line is waited for waits no longer, and can begin anew at once", async () => {
  const waiting = onLostLine(6, 20_000, () => true);
  await clock.advance(2500);
  // This also ends the pause between tries; otherwise the transfer pushed below would have to sit
  // it out.
  queue.cancel();
  expect(await Promise.all(waiting)).toEqual(Array(6).fill([undefined, 3]));
  expect(await onLostLine(1, 0, () => true)[0]).toEqual(["sent", 0]);
});

test("a progress callback that answers false ends at once what has not started", async () => {
  const progress = vi.fn((report) => report !== "-");
  const { started, ends, outcomes } = transfers(6, progress);
  // The answer to "-" cancels the queue before the freed place is given away, so 4 and 5 never
  // start.
  await ends[0]();
  expect(await Promise.all([outcomes[4], outcomes[5]])).toEqual([undefined, undefined]);
  expect(started).toEqual([0, 1, 2, 3]);
  expect(queue.length).toBe(0);
});

test("reports add up to what has moved, also when a transfer begins anew", async () => {
  const reports: unknown[] = [];
  const run = vi.fn(async (_: AbortSignal, moved: (share: number) => void) => {
    for (const share of [0.5, 0.75]) moved(share);
    // The first attempt has moved 0.75 by now, which is taken back as -0.75 without a "-", since
    // the transfer isn't over. Shares are totals, reports are differences: 0.5, then 0.25.
    if (run.mock.calls.length === 1) throw offline;
  });
  const sent = queue.push(run, (report) => void reports.push(report));
  await clock.advance(1000);
  await sent;
  expect(reports).toEqual(["+", 0.5, 0.25, -0.75, 0.5, 0.25, -0.75, "-"]);
});

test("what listens to the signal is broken off by cancelling, and not tried again", async () => {
  const run = vi.fn((calledOff: AbortSignal) => {
    return new Promise((_, fail) => calledOff.addEventListener("abort", () => fail(offline)));
  });
  const outcome = queue.push(run);
  // The push has already called run, so the listener hears the abort. Without the aborted signal,
  // this offline error would be tried again and lower the limit.
  queue.cancel();
  await expect(outcome).rejects.toBeUndefined();
  expect([queue.length, queue.connectionLimit, run.mock.calls.length]).toEqual([0, 4, 1]);
});
