import { reportFailure } from "../../base/events/reportFailure";
import type { UserIdentity } from "../../base/transfer/chatProtocol";
import type { TrackKind, TrackName } from "../../platform/videoRoom/Track";

export interface TrackChange {
  /** None for the user's own tracks. */
  sid?: string;
  kind: TrackKind;
  trackName: TrackName;
  isEnabled: boolean;
  deviceId?: string;
  /** Plays a track that has come. It belongs to the service, which removes it when the track goes. */
  track?: HTMLMediaElement;
}

interface Events {
  deviceChanged: undefined;
  localTrackCreated: TrackChange;
  localTrackUpdated: TrackChange;
  localTrackCancelled: TrackChange;
  connected: { roomId: string };
  disconnected: { roomId: string };
  /** The line has broken off. The devices go on, and `connect` enters the room again. */
  connectionLost: { roomId: string };
  participantConnected: { sid: string; user: UserIdentity };
  participantDisconnected: { sid: string; user: UserIdentity };
  dominantSpeakerChanged: { sid: string | undefined };
  participantTrackPublished: TrackChange;
  participantTrackUnpublished: TrackChange;
  participantTrackUpdated: TrackChange;
  videoServiceError: { error: unknown; errorMessage: string };
}

/** The events of a call. Unlike with an `Emitter`, a listener that throws is reported, and the others still run. */
export class VideoCallEvents {
  readonly #listeners = new Map<keyof Events, Set<(data: never) => void>>();

  on<Name extends keyof Events>(
    name: Name,
    listener: (data: Events[Name]) => void,
    until?: AbortSignal,
  ): void {
    if (until?.aborted) return;
    this.#listeners.set(name, (this.#listeners.get(name) ?? new Set()).add(listener));
    until?.addEventListener("abort", () => this.un(name, listener));
  }

  un<Name extends keyof Events>(name: Name, listener: (data: Events[Name]) => void): void {
    this.#listeners.get(name)?.delete(listener);
  }

  fire<Name extends keyof Events>(name: Name, data: Events[Name]): void {
    for (const listener of [...(this.#listeners.get(name) ?? [])]) {
      try {
        listener(data as never);
      } catch (error) {
        reportFailure(error);
      }
    }
  }

  clear(): void {
    this.#listeners.clear();
  }
}
