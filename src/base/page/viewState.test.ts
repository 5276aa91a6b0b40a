/*
 * Checks that views outlast a page through deviceNotes, while a running page goes on with its own
 * copy. Clearing viewState plays the part of opening a new page: it empties the map in memory and
 * leaves the notes on the device.
 */
import { observable } from "mobx";
import { beforeEach, expect, test, vi } from "vitest";
import { deviceNotes } from "./deviceNotes";
import { viewState } from "./viewState";

beforeEach(() => viewState.clear());

test("a new page finds views as any tab has left them last, with dates and lists; later, as it leaves them itself", () => {
  const state = { start: new Date(2026, 0, 31), tags: ["a"], sorting: { by: "name" }, end: null };
  viewState.save("rf", state);
  viewState.clear();
  // Loading "rf-grid" remembers even the undefined result, so the notes saved next under both ids
  // go unseen.
  expect([viewState.load("rf"), viewState.load("rf-grid")]).toEqual([state, undefined]);
  for (const id of ["rf", "rf-grid"]) deviceNotes.save(id, { tags: ["of another tab"] });
  expect([viewState.load("rf"), viewState.load("rf-grid")]).toEqual([state, undefined]);
});

test("a view takes up its last state, and saves what changes until it ends", () => {
  viewState.save("panel", { width: 300 });
  const panel = observable({ width: 400, tabs: ["a"] });
  const end = new AbortController();
  viewState.keep(
    "panel",
    () => ({ width: panel.width, tabs: panel.tabs.slice() }),
    (saved) => Object.assign(panel, saved),
    end.signal,
  );
  expect(panel.width).toBe(300);
  panel.tabs.push("b");
  // MobX runs the reaction as soon as the push is done, so there is nothing to await.
  expect(viewState.load("panel")).toEqual({ width: 300, tabs: ["a", "b"] });
  end.abort();
  panel.width = 500;
  expect(viewState.load<{ width: number }>("panel")?.width).toBe(300);
});

test("a full device keeps no notes, and nothing fails", () => {
  // The spy sits on the prototype, because that is where localStorage finds setItem.
  const full = vi.spyOn(Object.getPrototypeOf(localStorage), "setItem").mockImplementation(() => {
    throw new DOMException("full", "QuotaExceededError");
  });
  expect(() => deviceNotes.save("full", { width: 1 })).not.toThrow();
  full.mockRestore();
  expect(deviceNotes.load("full")).toBeUndefined();
});
