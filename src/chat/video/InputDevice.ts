import { reportFailure } from "../../base/events/reportFailure";
import { LocalTrack, type TrackKind } from "../../platform/videoRoom/Track";
import type { TrackChange, VideoCallEvents } from "./VideoCallEvents";

const CAMERA_IS_BUSY =
  "You cannot use this camera at the moment. Most likely it is currently used by another service.";

/** The camera or the microphone during one call, from its preview on. */
export class InputDevice {
  track: LocalTrack | undefined;
  #deviceId: string | undefined;
  #isEnabled = true;
  #isReleased = false;
  /** One choice follows the other: two at once would leave a device open that nobody holds. */
  #choosing = Promise.resolve(true);

  constructor(
    readonly kind: TrackKind,
    readonly events: VideoCallEvents,
    /** Called when the browser has taken the device away. */
    readonly onLoss: (track: LocalTrack) => void,
  ) {}

  /** Returns whether that device is used now. If not, the one before goes on. */
  choose(deviceId: string): Promise<boolean> {
    this.#choosing = this.#choosing.then(() => this.#use(deviceId));
    return this.#choosing;
  }

  /** Counts for a track that is made later, too. */
  enable(isEnabled: boolean): void {
    this.#isEnabled = isEnabled;
    this.track?.enable(isEnabled);
    if (this.track) this.events.fire("localTrackUpdated", this.#change);
  }

  /** Frees the device until `resume`. */
  pause(): void {
    this.track?.media.stop();
  }

  async resume(): Promise<void> {
    if (this.#deviceId !== undefined && this.track?.media.readyState === "ended")
      await this.choose(this.#deviceId);
  }

  /** Also stops a track that is still being made. */
  release(): void {
    this.#isReleased = true;
    this.track?.stop();
    this.track = undefined;
  }

  get #change(): TrackChange {
    return { kind: this.kind, trackName: this.kind, deviceId: this.#deviceId, isEnabled: this.#isEnabled };
  }

  async #use(deviceId: string): Promise<boolean> {
    if (this.#isReleased) return false;
    try {
      await (this.track ? this.#restart(this.track, deviceId) : this.#create(deviceId));
      return !this.#isReleased;
    } catch (error) {
      const isBusy = this.kind === "video" && error instanceof Error && error.name === "NotReadableError";
      if (isBusy) this.events.fire("videoServiceError", { error, errorMessage: CAMERA_IS_BUSY });
      else reportFailure(error);
      return false;
    }
  }

  async #create(deviceId: string): Promise<void> {
    const track = await LocalTrack.fromDevice(this.kind, deviceId);
    if (this.#isReleased) return track.stop();
    track.enable(this.#isEnabled);
    this.track = track;
    this.#deviceId = deviceId;
    this.#watch(track);
    this.events.fire("localTrackCreated", { ...this.#change, track: track.attach() });
  }

  /** A medium that is stopped here ends without this event. */
  #watch(track: LocalTrack): void {
    const { media } = track;
    media.addEventListener("ended", () => track.media === media && this.#lose(track));
  }

  #lose(track: LocalTrack): void {
    if (this.track !== track) return;
    this.track = undefined;
    this.onLoss(track);
    track.stop();
    this.events.fire("localTrackCancelled", { ...this.#change, isEnabled: false });
  }

  async #restart(track: LocalTrack, deviceId: string): Promise<void> {
    try {
      await track.restart(deviceId);
    } catch (error) {
      if (this.#deviceId !== undefined && this.#deviceId !== deviceId)
        await track.restart(this.#deviceId).catch(reportFailure);
      if (track.media.readyState === "ended") this.#lose(track);
      else this.#watch(track);
      throw error;
    }
    this.#deviceId = deviceId;
    this.#watch(track);
    if (!this.#isReleased) this.events.fire("localTrackUpdated", this.#change);
  }
}
