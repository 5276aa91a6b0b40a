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
        ends[index] = async (error) => {
          if (error) reject(error);
          else resolve(index);
          await clock.advance(0);
        };
      });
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
  const reports: unknown[] = [];
  const { started, ends, outcomes } = transfers(5, (report) => void reports.push(report));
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
  expect(reports.join("")).toBe("+++++--------");
});

test("a progress callback that answers false ends at once what has not started", async () => {
  const progress = vi.fn((report) => report !== "-");
  const { started, ends, outcomes } = transfers(6, progress);
  await ends[0]();
  expect(await Promise.all([outcomes[4], outcomes[5]])).toEqual([undefined, undefined]);
  expect(started).toEqual([0, 1, 2, 3]);
  expect(queue.length).toBe(0);
});

test("reports add up to what has moved, also when a transfer begins anew", async () => {
  const reports: unknown[] = [];
  const run = vi.fn(async (_: AbortSignal, moved: (share: number) => void) => {
    for (const share of [0.5, 0.75]) moved(share);
    if (run.mock.calls.length === 1) throw offline;
  });
  await queue.push(run, (report) => void reports.push(report));
  await clock.advance(0);
  expect(reports).toEqual(["+", 0.5, 0.25, -0.75, "-", 0.5, 0.25, -0.75, "-"]);
});

test("what listens to the signal is broken off by cancelling, and not tried again", async () => {
  const run = vi.fn((calledOff: AbortSignal) => {
    return new Promise((_, fail) => calledOff.addEventListener("abort", () => fail(offline)));
  });
  const outcome = queue.push(run);
  queue.cancel();
  await expect(outcome).rejects.toBeUndefined();
  expect([queue.length, queue.connectionLimit, run.mock.calls.length]).toEqual([0, 4, 1]);
});
