/*
 * Checks two promises of the services: silent writes change the state without an event, and a
 * named watcher is shared until it is destroyed.
 */
import { observable } from "mobx";
import { expect, test, vi } from "vitest";
import { minh } from "../testing/examples";
import { serveChat } from "../testing/serveChat";
import { ValueWatcher } from "./ValueWatcher";

test("a silent write is stored, and emits nothing", async () => {
  const { state, service } = serveChat([]);
  const heard = vi.fn();
  for (const name of ["users.add", "users.remove"] as const) service.changes.on(name, heard);
  await service.setStateItem("users", minh, undefined, true);
  expect(state.getItem("users")).toEqual([minh]);
  await service.removeStateItem("users", minh.userId, true);
  // Heard as an add only because the silent removal really took the item out: over a held item
  // this would be a replace, which neither listener hears.
  await service.setStateItem("users", minh);
  expect(heard).toHaveBeenCalledOnce();
});

test("a unique value is found by its name until it is removed", async () => {
  const ready = observable.box(false);
  const options = { source: () => ready.get(), unique: true, onchange: vi.fn() };
  expect(ValueWatcher.get("ready", options)).toBe(ValueWatcher.get("ready", options));
  const waiting = ValueWatcher.waitFor("ready", true);
  ready.set(true);
  await waiting;
  ValueWatcher.destroy();
  // Comes after the destroy, so `onchange` must still have just the one `true`.
  ready.set(false);
  expect(options.onchange.mock.calls.map(([value]) => value)).toEqual([true]);
  await expect(ValueWatcher.waitFor("ready", false)).rejects.toThrow("ready");
});
