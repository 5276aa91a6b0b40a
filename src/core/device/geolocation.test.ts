/*
 * Checks both ways of asking for a position with a device and a clock moved by hand. A test asks,
 * lets the device report or fail through the callbacks it has kept, and moves the time on, so no
 * real wait takes place. Device, clock and message box are replaced before each test and given
 * back after it.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ManualClock, setClock } from "../../base/dates/clock";
import { UI } from "../../ui/UI";
import { type Fix, getCurrentLocation, getLocation } from "./geolocation";

/** A device whose position is given by hand. */
class Device {
  /**
   * Up with a watch, down when it is cleared: 0 after an answer shows that the device was
   * released.
   */
  watches = 0;
  report: (position: { coords: Fix }) => void = () => {};
  fail: (error: { code: number; message: string }) => void = () => {};

  watchPosition(report: Device["report"], fail: Device["fail"]): number {
    this.watches += 1;
    this.report = report;
    this.fail = fail;
    return 1;
  }
  getCurrentPosition(report: Device["report"], fail: Device["fail"]): void {
    this.watchPosition(report, fail);
  }
  clearWatch(): void {
    this.watches -= 1;
  }
}

const zurich: Fix = { latitude: 47.4, longitude: 8.5, accuracy: 12 };
let device: Device;
let time: ManualClock;

beforeEach(() => {
  device = new Device();
  time = new ManualClock();
  setClock(time);
  vi.stubGlobal("navigator", { geolocation: device });
  vi.spyOn(UI, "ghostMsg").mockReturnValue();
});
afterEach(() => {
  setClock();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test("the last position known counts, and never before the shortest wait", async () => {
  const answered = vi.fn();
  getLocation(3000, 10_000).then(answered);
  // This fix is kept, but the first check comes at 3000 ms; by then the one of 12 metres has
  // replaced it.
  device.report({ coords: { ...zurich, accuracy: 500 } });
  await time.advance(2999);
  expect(answered).not.toHaveBeenCalled();
  device.report({ coords: zurich });
  await time.advance(1);
  expect(answered).toHaveBeenCalledWith(zurich);
  expect(device.watches).toBe(0);
});

test("without a position it fails after the longest wait, or at once when access is denied", async () => {
  // The expectation is attached before the time moves, so the rejection finds a handler.
  const late = expect(getLocation(3000, 10_000)).rejects.toThrow();
  await time.advance(10_000);
  await late;

  const denied = expect(getLocation(3000, 10_000)).rejects.toThrow();
  device.fail({ code: 1, message: "" });
  await denied;
  // Once for both halves: running out of time rejects without a message.
  expect(UI.ghostMsg).toHaveBeenCalledExactlyOnceWith(
    "Location access denied.<br>Please change your settings.",
  );
});

test("a quick question is answered with nothing when it fails, silently if asked so", () => {
  const answered = vi.fn();
  getCurrentLocation(true, answered);
  device.fail({ code: 3, message: "" });
  expect(answered).toHaveBeenCalledWith();
  expect(UI.ghostMsg).not.toHaveBeenCalled();
});
