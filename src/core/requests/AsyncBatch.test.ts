/*
 * Checks on a manual clock that the callback waits for each part and the creator, and runs once.
 */
import { expect, test, vi } from "vitest";
import { ManualClock, setClock } from "../../base/dates/clock";
import { AsyncBatch } from "./AsyncBatch";

test("a batch calls back once all its parts and its creator are done, in whatever order", async () => {
  const clock = new ManualClock();
  setClock(clock);
  const callback = vi.fn();
  const batch = new AsyncBatch(callback);
  const double = batch.add((value: number) => value * 2);
  const other = batch.add();
  batch.syncRun();
  expect(double(4)).toBe(8);
  // Its ticket is gone, so this call can't stand in for the part still open.
  double(5); // has ended already
  await clock.advance(10);
  expect(callback).not.toHaveBeenCalled();
  other();
  await clock.advance(1);
  expect(callback).toHaveBeenCalledOnce();
});
