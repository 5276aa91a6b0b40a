/*
 * Checks on a manual clock which requests `breakOff` aborts and when, using the signals that `run`
 * hands to each request.
 */
import { afterEach, expect, test } from "vitest";
import { ManualClock, setClock } from "../dates/clock";
import { awaitedRequests } from "./awaitedRequests";

afterEach(() => setClock());

test("what is begun after a cancellation isn't called off with it, however long answers still come", async () => {
  const clock = new ManualClock();
  setClock(clock);
  const signals: AbortSignal[] = [];
  const begin = (milliseconds: number) =>
    void awaitedRequests.run((signal) => {
      signals.push(signal);
      return new Promise<void>((resolve) => clock.setTimeout(resolve, milliseconds));
    });
  begin(300);
  begin(60_000);
  awaitedRequests.breakOff();
  // The answer at 300 restarts the grace of 500, which now ends at 800: at 799 nothing is aborted
  // yet.
  await clock.advance(400);
  begin(60_000);
  await clock.advance(399);
  expect(signals.map(({ aborted }) => aborted)).toEqual([false, false, false]);
  await clock.advance(1);
  expect(signals.map(({ aborted }) => aborted).slice(1)).toEqual([true, false]);
});
