/*
 * These tests run the call service against real media tracks in a browser, while the device
 * prompts and the room's `connect` are replaced by spies. Tracks come from a canvas or an audio
 * context, so their `readyState` shows whether the service has truly released a device. Outcomes
 * are read from the service's events, its return values and the arguments that reached the room.
 */
import { afterEach, expect, test, vi } from "vitest";
import { Room } from "../../platform/videoRoom/Room";
import { VideoCallService } from "./VideoCallService";

const picture = () => document.createElement("canvas").captureStream().getTracks()[0];
const sound = () => new AudioContext().createMediaStreamDestination().stream.getTracks()[0];
/**
 * Spying again on the same method gives the same spy, so repeated calls queue up answers, and each
 * request takes the next one.
 */
const answerWith = (track: MediaStreamTrack) =>
  vi.spyOn(navigator.mediaDevices, "getUserMedia").mockResolvedValueOnce(new MediaStream([track]));

// Without this, a `connect` replaced on the shared `Room.prototype` would carry over into the next
// test.
afterEach(() => vi.restoreAllMocks());

test("a call outlasts a download, shares the picture of a tab with sound, and ends with the page", async () => {
  const [camera, tabSound, tab] = [picture(), sound(), picture()];
  answerWith(camera);
  // The sound comes first on purpose: a service that simply took the first track of the capture
  // would publish the wrong one.
  const capture = new MediaStream([tabSound, tab]);
  vi.spyOn(navigator.mediaDevices, "getDisplayMedia").mockResolvedValue(capture);
  vi.spyOn(Room.prototype, "connect").mockResolvedValue();
  const publish = vi.spyOn(Room.prototype, "publish");
  const service = new VideoCallService();
  await service.setVideoInputDevice("front");
  await service.connect("token", "room");

  expect(await service.setScreenShare(true)).toBe(true);
  expect(publish.mock.lastCall?.[0].media).toBe(tab);
  const states = () => [camera, tabSound, tab].map(({ readyState }) => readyState);
  window.dispatchEvent(new Event("beforeunload"));
  expect(states()).toEqual(["live", "live", "live"]);
  // Sound of the tab was never published, yet it must end too, or the browser would go on
  // capturing.
  window.dispatchEvent(new Event("pagehide"));
  expect(states()).toEqual(["ended", "ended", "ended"]);
});

test("a failed join keeps the listeners for the next try", async () => {
  vi.spyOn(Room.prototype, "connect").mockRejectedValueOnce(new Error("Refused")).mockResolvedValue();
  const service = new VideoCallService();
  const connected = vi.fn();
  service.events.on("connected", connected);
  await expect(service.connect("old", "room")).rejects.toThrow("Refused");
  await service.connect("new", "room");
  // Exactly once, because the refused join fires no "connected", and the listener added before it
  // still hears the second.
  expect(connected).toHaveBeenCalledExactlyOnceWith({ roomId: "room" });
});

test("a busy camera is told of and leaves the one before running; one that opens after the end is released", async () => {
  const [first, again, late] = [picture(), picture(), picture()];
  const service = new VideoCallService();
  const told = vi.fn();
  service.events.on("videoServiceError", told);
  const getUserMedia = answerWith(first).mockRejectedValueOnce(new DOMException("", "NotReadableError"));
  // The answers now run: `first`, a refusal, `again`. The service has to ask a third time to get
  // its former camera back; otherwise "back" below would receive `again` instead of `late`.
  answerWith(again);
  expect([await service.setVideoInputDevice("front"), await service.setVideoInputDevice("busy")]).toEqual([
    true,
    false,
  ]);
  expect([told.mock.calls.length, again.readyState]).toEqual([1, "live"]);

  // Ends the call while the browser is still opening the camera, so the track arrives for an input
  // that has already been released.
  getUserMedia.mockImplementationOnce(async () => {
    service.disconnect();
    return new MediaStream([late]);
  });
  expect([await service.setVideoInputDevice("back"), late.readyState]).toEqual([false, "ended"]);
});

test("a call that loses its line keeps its devices, and enters again in place of itself", async () => {
  answerWith(picture());
  const rooms: Room[] = [];
  // A `function`, not an arrow, so that `this` is the room being joined. It gets a `sid` here
  // because the real `connect` doesn't run.
  const connect = vi.spyOn(Room.prototype, "connect").mockImplementation(async function (this: Room) {
    rooms.push(this);
    this.sid = `sid${rooms.length}`;
  });
  const service = new VideoCallService();
  const lost = vi.fn();
  service.events.on("connectionLost", lost);
  await service.setVideoInputDevice("front");
  await service.connect("first", "room");
  rooms[0].listeners.connectionLost();
  expect(lost).toHaveBeenCalledExactlyOnceWith({ roomId: "room" });
  await service.connect("second", "room");
  // Skips the first join. The second carries one track, the camera that kept running, and "sid1"
  // from the lost room.
  const [, [token, tracks, earlierSid]] = connect.mock.calls;
  expect([token, tracks.length, earlierSid]).toEqual(["second", 1, "sid1"]);
});

test("a device that the browser takes away counts as gone", async () => {
  const camera = picture();
  answerWith(camera);
  const service = new VideoCallService();
  const gone = vi.fn();
  service.events.on("localTrackCancelled", gone);
  await service.setVideoInputDevice("front");
  // Calling `stop()` on a track fires no "ended", so the event is sent by hand, as the browser
  // does when a device vanishes.
  camera.dispatchEvent(new Event("ended"));
  expect(gone).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ trackName: "video", isEnabled: false }),
  );
});
