/*
 * Drives `withProgress` through a cancel, a change of user and a window that is held back, using
 * the real queue, stored user and list of open windows. What the caller receives is checked as
 * closely as the window.
 */
import { expect, test, vi } from "vitest";
import { ManualClock, setClock, wait } from "../../base/dates/clock";
import { type Answer, RequestError } from "../../base/transfer/http";
import { Progress } from "../../ui/boxes/Progress";
import { openWindows } from "../../ui/screens/openWindows";
import { app } from "../app";
import { storedUser } from "../session/storedUser";
import { Queue } from "./Queue";
import { withProgress } from "./withProgress";

const offline = new RequestError({ status: 0 } as Answer, { url: "" });

test('"Cancel" breaks off a transfer that is stuck on a dead line, and closes the window', async () => {
  const open = vi.spyOn(Progress, "open");
  const stuck = (calledOff: AbortSignal) =>
    new Promise((_, fail) => calledOff.addEventListener("abort", () => fail(offline)));
  const outcome = withProgress(undefined, (report) => Queue.push(stuck, report));
  // Read without awaiting: the push has to report, and so open the window, in the same turn.
  const window = open.mock.results[0].value as Progress;
  window.cancel();
  // The transfer fails with `offline`, but the caller of a cancelled one gets no error.
  await expect(outcome).rejects.toBeUndefined();
  expect(window.ended.aborted).toBe(true);
});

// For U2 the owner has changed, so `isCancelled` is true and the final check replaces `offline`
// with an empty rejection. For U1 the value passes.
test.each([
  ["U1", { status: "fulfilled", value: "made" }],
  ["U2", { status: "rejected", reason: undefined }],
])(
  "who signs in during a transfer (%s) hears what has come of it only when it is theirs",
  async (userId, outcome) => {
    storedUser.replace({ tenantId: "T1", userId: "U1" });
    const transfer = withProgress(undefined, async (_, isCancelled) => {
      storedUser.replace({ tenantId: "T1", userId });
      return isCancelled() ? Promise.reject(offline) : "made";
    });
    expect(await Promise.allSettled([transfer])).toEqual([outcome]);
  },
);

test("a window that waits for a slow transfer doesn't come over the sign-in", async () => {
  const clock = new ManualClock();
  setClock(clock);
  storedUser.replace({ tenantId: "T1", userId: "U1", timeout: new Date(0) });
  const transfer = withProgress(
    undefined,
    (report) => {
      report("+");
      return wait(20_000);
    },
    3000,
  );
  await clock.advance(10_000);
  // The 3 seconds are long over, but nobody is signed in, so `passed` waits for "login" and then
  // starts its pause anew.
  expect(openWindows).toEqual([]);
  storedUser.change({ timeout: new Date(clock.now() + 60_000) });
  app.fire("login");
  await clock.advance(3100);
  expect(openWindows).toHaveLength(1);
  // Brings the clock to 23.1 seconds, past the 20 that the transfer takes.
  await clock.advance(10_000);
  await transfer;
  expect(openWindows).toEqual([]);
  setClock();
});
