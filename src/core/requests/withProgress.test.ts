import { expect, test, vi } from "vitest";
import { type Answer, RequestError } from "../../base/transfer/http";
import { Progress } from "../../ui/boxes/Progress";
import { Queue } from "./Queue";
import { withProgress } from "./withProgress";

const offline = new RequestError({ status: 0 } as Answer, { url: "" });

test('"Cancel" breaks off a transfer that is stuck on a dead line, and closes the window', async () => {
  const open = vi.spyOn(Progress, "open");
  const stuck = (calledOff: AbortSignal) =>
    new Promise((_, fail) => calledOff.addEventListener("abort", () => fail(offline)));
  const outcome = withProgress(undefined, (report) => Queue.push(stuck, report));
  const window = open.mock.results[0].value as Progress;
  window.cancel();
  await expect(outcome).rejects.toBeUndefined();
  expect(window.ended.aborted).toBe(true);
});
