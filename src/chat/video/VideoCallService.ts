/*
 * Runs the user's side of a video call: it opens devices, joins a room with their tracks, and
 * turns what happens in the room into events for the interface. Devices and room are independent,
 * so a camera may be chosen before, during or after a join, and its track is published as soon as
 * there is a room. Waiting for the browser or the server leaves time for the call to end, which is
 * why several steps look at the current room again afterwards. `disconnect` resets everything
 * except the chosen speaker, and listeners must be added anew after it.
 */
import { reportFailure } from "../../base/events/reportFailure";
import { Config } from "../../core/settings/Config";
import { browserFacts } from "../../platform/browser";
import type { Peer } from "../../platform/videoRoom/Peer";
import { Room } from "../../platform/videoRoom/Room";
import { LocalTrack, type Track, type TrackKind } from "../../platform/videoRoom/Track";
import { InputDevice } from "./InputDevice";
import { type TrackChange, VideoCallEvents } from "./VideoCallEvents";

export type DeviceOptions = Record<MediaDeviceKind, MediaDeviceInfo[]>;

const SCREEN_IS_FORBIDDEN = "You need to allow screen recording in your system preferences.";

/** Owns the user's camera, microphone and shared screen, and the room of the one call that runs. */
export class VideoCallService {
  /**
   * Must stand before the two inputs: fields are set in order, and `#createInput` hands this
   * object to them.
   */
  readonly events = new VideoCallEvents();
  #microphone = this.#createInput("audio");
  #camera = this.#createInput("video");
  /**
   * Set only once `setSinkId` has worked with it, and applied to each voice that comes later.
   */
  #speakerId: string | undefined;
  /**
   * The capture is kept beside the published track because it may also hold the sound of a tab,
   * which has to be stopped as well.
   */
  #screen: { track: LocalTrack; capture: MediaStream } | undefined;
  /**
   * Set only when a join is complete, and emptied when the line is lost or the user leaves.
   */
  #room: Room | undefined;
  /**
   * Set before the join starts and kept after it, so that `disconnect` reaches the room in both
   * states.
   */
  #joining: Room | undefined;
  /** By which the others knew this browser before the line broke off. */
  #earlierSid: string | undefined;

  constructor() {
    // Browsers leave out `mediaDevices` where the page has no secure context. The service can
    // still be made there, but `connect` returns at once and choosing a device gives false.
    navigator.mediaDevices?.addEventListener("devicechange", () =>
      this.events.fire("deviceChanged", undefined),
    );
    // Not "beforeunload": that also fires for a download, and when the user stays.
    window.addEventListener("pagehide", () => this.disconnect());
    if (browserFacts().device !== "Desktop")
      document.addEventListener("visibilitychange", () => this.#followVisibility().catch(reportFailure));
  }

  /** Devices have names only once the user has allowed them: the browser asks for that, if need be. */
  async getInputOutputDeviceOptions(): Promise<DeviceOptions> {
    const { mediaDevices } = navigator;
    if (!mediaDevices) return { audioinput: [], audiooutput: [], videoinput: [] };
    const known = await mediaDevices.enumerateDevices();
    if (!known.some(({ deviceId, label }) => deviceId && label)) {
      // Asked for a camera that isn't there, the browser would refuse the microphone, too.
      const has = (kind: MediaDeviceKind) => known.some((device) => device.kind === kind);
      // At least one of the two must be true, or the browser rejects the request. With no devices
      // known this asks for audio alone; with only a camera, for video alone.
      const wanted = { audio: has("audioinput") || !has("videoinput"), video: has("videoinput") };
      // The stream serves only to bring up the question, so it is stopped at once. A refusal is
      // reported, and the list below still comes, just without names.
      await mediaDevices.getUserMedia(wanted).then(stopAll, reportFailure);
    }
    const devices = await mediaDevices.enumerateDevices();
    const of = (kind: MediaDeviceKind) => devices.filter((device) => device.kind === kind);
    return { audioinput: of("audioinput"), audiooutput: of("audiooutput"), videoinput: of("videoinput") };
  }

  setVideoInputDevice(deviceId: string): Promise<boolean> {
    return this.#choose(this.#camera, deviceId);
  }

  setAudioInputDevice(deviceId: string): Promise<boolean> {
    return this.#choose(this.#microphone, deviceId);
  }

  enableVideoInputDevice(isEnabled: boolean): void {
    this.#camera.enable(isEnabled);
  }

  enableAudioInputDevice(isEnabled: boolean): void {
    this.#microphone.enable(isEnabled);
  }

  /** Plays every voice through this speaker, later ones too. False where the browser can't. */
  async setAudioOutputDevice(deviceId: string): Promise<boolean> {
    const peers = [...(this.#room?.participants.values() ?? [])];
    const voices = peers.flatMap(({ tracks }) => tracks.get("audio")?.elements ?? []);
    try {
      // The extra `Audio` tries the speaker even when nobody is in the room; with an empty list
      // any id would pass. Where `setSinkId` doesn't exist, the call throws inside the `try` and
      // also ends in false.
      await Promise.all([new Audio(), ...voices].map((element) => element.setSinkId(deviceId)));
    } catch {
      return false;
    }
    this.#speakerId = deviceId;
    return true;
  }

  /** Returns whether the screen is shared afterwards. */
  async setScreenShare(isOn: boolean): Promise<boolean> {
    if (!isOn) this.#stopSharing();
    else if (this.#room && !this.#screen) await this.#share(this.#room);
    // Read afterwards rather than assumed, since the user may have closed the browser's dialog.
    return this.#screen !== undefined;
  }

  /** After a failure it is in no room, and its listeners stay for the next try. */
  async connect(token: string, roomId: string, withMicrophone = true, withCamera = true): Promise<void> {
    if (!navigator.mediaDevices) return;
    const room = this.#createRoom(roomId);
    const inputs = [...(withMicrophone ? [this.#microphone] : []), ...(withCamera ? [this.#camera] : [])];
    // A function, because it is needed twice: the tracks at the start of the join and those there
    // at its end can differ.
    const tracks = () =>
      [...inputs, ...(this.#screen ? [this.#screen] : [])].flatMap(({ track }) => track ?? []);
    this.#joining = room;
    try {
      await room.connect(token, tracks(), this.#earlierSid);
    } catch (error) {
      room.disconnect();
      throw error;
    }
    // While `#room` is empty, `#choose` publishes nothing, so a camera opened during the join
    // depends on this loop.
    for (const track of tracks()) room.publish(track); // one may have been made meanwhile
    this.#room = room;
    this.events.fire("connected", { roomId });
    // These people were there before; later ones come through `participantConnected`. Both follow
    // "connected", so listeners know of the room first.
    for (const peer of room.participants.values()) this.#welcome(peer);
  }

  /** Leaves the room, releases every device and forgets all listeners. */
  disconnect(): void {
    // The order matters: "disconnected" has to go out before the listeners are cleared, and
    // sharing has to stop while `#room` is still there to unpublish from.
    if (this.#room) this.events.fire("disconnected", { roomId: this.#room.name });
    this.events.clear();
    this.#stopSharing();
    this.#joining?.disconnect();
    this.#joining = undefined;
    this.#room = undefined;
    this.#earlierSid = undefined;
    this.#microphone.release();
    this.#camera.release();
    // New inputs for the next call. A device still being opened belongs to the released input and
    // can't slip into these.
    this.#microphone = this.#createInput("audio");
    this.#camera = this.#createInput("video");
  }

  #createInput(kind: TrackKind): InputDevice {
    // Looks up the room when a track goes, not when the input is made, as inputs are older than
    // the room they end up in.
    return new InputDevice(kind, this.events, (track) => this.#room?.unpublish(track));
  }

  async #choose(input: InputDevice, deviceId: string): Promise<boolean> {
    if (!navigator.mediaDevices) return false;
    const isUsed = await input.choose(deviceId);
    // Without a room the track just waits in its input, and `connect` takes it along.
    if (isUsed && input.track) this.#room?.publish(input.track);
    return isUsed;
  }

  async #share(room: Room): Promise<void> {
    const capture = await navigator.mediaDevices
      .getDisplayMedia({ video: true, audio: true })
      .catch((error) => {
        // Any other refusal, such as closing the dialog, passes without an event and leaves
        // `capture` undefined.
        if (error?.message === "Permission denied by system")
          this.events.fire("videoServiceError", { error, errorMessage: SCREEN_IS_FORBIDDEN });
      });
    if (!capture) return;
    // With the sound of a tab, the first track may be that.
    const [picture] = capture.getVideoTracks();
    // While the dialog was open, the user may have left, entered another room or shared a screen
    // already. The new capture is then dropped at once.
    if (!picture || this.#room !== room || this.#screen) return stopAll(capture);
    const track = new LocalTrack("screenshare", picture);
    this.#screen = { track, capture };
    // Fires when the user ends sharing through the browser's own controls. The `stop()` in
    // `#stopSharing` doesn't fire it, so the two don't call each other in a circle.
    picture.addEventListener("ended", () => this.#stopSharing());
    room.publish(track);
    this.events.fire("localTrackCreated", { ...changeOf(track), track: track.attach() });
  }

  #stopSharing(): void {
    if (!this.#screen) return;
    const { track, capture } = this.#screen;
    // Emptied first, so that a listener or a second call finds nothing left to stop.
    this.#screen = undefined;
    this.#room?.unpublish(track);
    track.stop();
    stopAll(capture);
    this.events.fire("localTrackCancelled", { ...changeOf(track), isEnabled: false });
  }

  #createRoom(roomId: string): Room {
    const room: Room = new Room(`${Config.apiUrl}videohub`, roomId, {
      connectionLost: () => this.#lose(room),
      participantConnected: (peer) => this.#welcome(peer),
      participantDisconnected: ({ sid, identity }) =>
        this.events.fire("participantDisconnected", { sid, user: JSON.parse(identity) }),
      dominantSpeakerChanged: (peer) => this.events.fire("dominantSpeakerChanged", { sid: peer?.sid }),
    });
    return room;
  }

  #lose(room: Room): void {
    if (this.#room !== room) return; // not joined yet: `connect` fails
    this.#room = undefined;
    // Kept before the event goes out, so that a listener may call `connect` right away and still
    // pass on the earlier sid.
    this.#earlierSid = room.sid;
    this.events.fire("connectionLost", { roomId: room.name });
  }

  #welcome(peer: Peer): void {
    const { sid, identity, tracks } = peer;
    this.events.fire("participantConnected", { sid, user: JSON.parse(identity) });
    for (const track of tracks.values()) this.#play(sid, track);
    // Set after the tracks already present have been played; from here on the peer reports changes
    // itself. Whatever is neither "subscribed" nor "switched" counts as the track going away.
    peer.onTrack = (change, track) => {
      if (change === "subscribed") return this.#play(sid, track);
      if (change === "switched")
        return this.events.fire("participantTrackUpdated", { ...changeOf(track), sid });
      track.detach();
      this.events.fire("participantTrackUnpublished", { ...changeOf(track), sid });
    };
  }

  #play(sid: string, track: Track): void {
    if (track.name === "screenshare") this.#stopSharing(); // one screen at a time
    const element = track.attach();
    // Each element has its own output, so every new voice must be sent to the chosen speaker. If
    // that fails, it is reported and the voice keeps the output it had.
    if (track.kind === "audio" && this.#speakerId) element.setSinkId(this.#speakerId).catch(reportFailure);
    this.events.fire("participantTrackPublished", { ...changeOf(track), sid, track: element });
  }

  /** A phone takes the camera away from a page that is hidden. */
  async #followVisibility(): Promise<void> {
    // Held across the wait below, since `disconnect` puts a new input into the field.
    const camera = this.#camera;
    if (!camera.track) return;
    if (document.hidden) {
      camera.pause();
      this.#room?.unpublish(camera.track);
      return;
    }
    await camera.resume();
    // Read again, because resuming may have brought another track or none.
    if (camera.track) this.#room?.publish(camera.track);
  }
}

/**
 * Leaves out `sid` and the element: callers add the `sid` for tracks of others, and the element
 * when a track starts.
 */
function changeOf({ kind, name, isEnabled }: Track): TrackChange {
  return { kind, trackName: name, isEnabled };
}

function stopAll(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}
