import { action, computed, observable } from "mobx";
import type { UserIdentity, VideoRoom } from "../../base/transfer/chatProtocol";
import type { TrackName } from "../../platform/videoRoom/Track";
import type { TrackChange } from "./VideoCallEvents";

interface ParticipantSettings {
  /** None for the user. */
  sid?: string;
  userIdentity: UserIdentity;
  /** Counts where the room doesn't list the participant. */
  name?: string;
  room(): VideoRoom | undefined;
}

/** Somebody in a call, as tile and thumbnail show them. */
export class CallParticipant {
  /** The elements that play the participant's tracks. */
  readonly tracks = observable.map<TrackName, HTMLMediaElement>({}, { deep: false });
  readonly #enabled = observable.set<TrackName>();
  @observable accessor dominant = false;

  constructor(readonly settings: ParticipantSettings) {}

  get sid(): string | undefined {
    return this.settings.sid;
  }

  get isLocal(): boolean {
    return this.sid === undefined;
  }

  get audioEnabled(): boolean {
    return this.#enabled.has("audio");
  }

  get cameraEnabled(): boolean {
    return this.#enabled.has("video");
  }

  /** The user's own tile never shows the shared screen: it would show itself. */
  get activeView(): "video" | "screenshare" | "background" {
    if (this.#enabled.has("screenshare") && !this.isLocal) return "screenshare";
    return this.cameraEnabled ? "video" : "background";
  }

  @computed get participantName(): string {
    const { userIdentity, name = "", room } = this.settings;
    const isSame = ({ tenantId, userId }: UserIdentity) =>
      tenantId === userIdentity.tenantId && userId === userIdentity.userId;
    return room()?.participants?.find(isSame)?.name ?? name;
  }

  /** "Anne-Marie Smith" gives "A-MS". */
  get participantInitials(): string {
    const parts = this.participantName.match(/[\p{L}\p{M}\p{N}]+|\S/gu) ?? [];
    return parts.map(([first]) => first.toUpperCase()).join("");
  }

  /** A track has come, with its element, or has gone. */
  @action
  updateTracksCache(change: TrackChange): void {
    if (change.track) this.tracks.set(change.trackName, change.track);
    else this.tracks.delete(change.trackName);
    this.onTrackChanged(change);
  }

  @action
  onTrackChanged({ trackName, isEnabled }: TrackChange): void {
    if (isEnabled) this.#enabled.add(trackName);
    else this.#enabled.delete(trackName);
  }
}
