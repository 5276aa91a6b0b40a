/*
 * Drives the installation through a failed registration and two workers that end as redundant, up
 * to a third that is installed.
 */
import { expect, test, vi } from "vitest";
import { app } from "../core/app";
import { installWorker } from "./installWorker";

test("the worker's installation goes on after each break of the line, until it is there", async () => {
  const workers = Array.from({ length: 3 }, () => Object.assign(new EventTarget(), { state: "installing" }));
  // The first call rejects without getting here, so call 2 receives workers[0] and call 4
  // workers[2].
  const register = vi.fn(async () => ({ installing: workers[register.mock.calls.length - 2] }));
  register.mockRejectedValueOnce(new TypeError("Failed to fetch"));
  vi.stubGlobal("navigator", { serviceWorker: { register } });
  const done = installWorker();
  for (const [index, state] of ["redundant", "redundant", "installed"].entries()) {
    await vi.waitFor(() => expect(app.hasListeners("serverback")).toBe(true));
    app.fire("serverback");
    await vi.waitFor(() => expect(register).toHaveBeenCalledTimes(index + 2));
    // Set before the event, because the state is read once the event has arrived.
    workers[index].state = state;
    workers[index].dispatchEvent(new Event("statechange"));
  }
  await done;
  expect(app.hasListeners("serverback")).toBe(false);
});
