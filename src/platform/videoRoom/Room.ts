import { HubConnection } from "../hub/HubConnection";
import type { RoomEntry, RoomHubEvents, RoomMember } from "../hub/hubProtocol";
import { Peer, type Signal } from "./Peer";
import type { LocalTrack, TrackName } from "./Track";

interface RoomListeners {
  participantConnected(participant: Peer): void;
  participantDisconnected(participant: Peer): void;
  dominantSpeakerChanged(participant: Peer | undefined): void;
  /** The line to the server has been lost, and every participant with it. Another `Room` can join again. */
  connectionLost(): void;
}

const LISTEN_EVERY = 500;
/** What is quieter is taken for the noise of a room. */
const LEAST_SPEECH = 0.02;

/** A video room for a few people: each browser connects to every other, and the server passes their offers on. */
export class Room {
  readonly participants = new Map<string, Peer>();
  /** By which the others know this browser. */
  sid: string | undefined;
  readonly #localTracks = new Map<TrackName, LocalTrack>();
  readonly #hub: HubConnection;
  #iceServers: RTCIceServer[] = [];
  #dominant: Peer | undefined;
  #listening: ReturnType<typeof setTimeout> | undefined;

  constructor(
    url: string,
    readonly name: string,
    readonly listeners: RoomListeners,
  ) {
    const heard: { [Name in keyof RoomHubEvents]: (...data: RoomHubEvents[Name]) => void } = {
      ParticipantJoined: (member) => listeners.participantConnected(this.#meet(member, false)),
      ParticipantLeft: ({ sid }) => this.#part(sid),
      Signal: ({ from, signal }) => this.participants.get(from)?.receive(signal as Signal),
    };
    this.#hub = new HubConnection(
      { url, reconnectPolicy: [] },
      {
        onEvent: (event, data) => heard[event as keyof RoomHubEvents]?.(data as never),
        // Without attempts to reconnect, the only change is the end: a token is good for one entry.
        onChange: () => {
          clearTimeout(this.#listening);
          for (const sid of [...this.participants.keys()]) this.#part(sid);
          listeners.connectionLost();
        },
      },
    );
  }

  /**
   * Those who were there before are in `participants` then; no listener is notified of them. The server may not have
   * noticed yet that an earlier connection is lost: its sid keeps the user from meeting themselves.
   */
  async connect(token: string, tracks: readonly LocalTrack[], earlierSid?: string): Promise<void> {
    for (const track of tracks) this.publish(track);
    await this.#hub.start();
    this.sid = this.#hub.connectionId;
    const entry = await this.#hub.invoke<RoomEntry>("JoinRoom", this.name, token, earlierSid);
    const { members, iceServers } = entry;
    this.#iceServers = iceServers;
    for (const member of members) this.#meet(member, true);
    this.#listen();
  }

  publish(track: LocalTrack): void {
    this.#localTracks.set(track.name, track);
    track.onChange = () => this.#sendTracks();
    this.#sendTracks();
  }

  unpublish(track: LocalTrack): void {
    this.#localTracks.delete(track.name);
    track.onChange = undefined;
    this.#sendTracks();
  }

  /** The local tracks go on: they belong to the caller. */
  disconnect(): void {
    clearTimeout(this.#listening);
    this.#hub.stop();
    for (const peer of this.participants.values()) peer.close();
    this.participants.clear();
  }

  #meet({ sid, identity }: RoomMember, makesOffers: boolean): Peer {
    const send = (signal: Signal) => {
      if (this.#hub.state === "connected") this.#hub.send("Signal", sid, signal);
    };
    const peer = new Peer({
      sid,
      identity,
      makesOffers,
      send,
      iceServers: this.#iceServers,
      localTracks: this.#localTracks,
    });
    this.participants.set(sid, peer);
    return peer;
  }

  #part(sid: string): void {
    const peer = this.participants.get(sid);
    if (!peer) return;
    this.participants.delete(sid);
    peer.close();
    this.listeners.participantDisconnected(peer);
  }

  #sendTracks(): void {
    for (const peer of this.participants.values()) peer.publish();
  }

  #listen(): void {
    const speaking = [...this.participants.values()].filter((peer) => peer.audioLevel > LEAST_SPEECH);
    const [loudest] = speaking.sort((a, b) => b.audioLevel - a.audioLevel);
    if (loudest !== this.#dominant) this.listeners.dominantSpeakerChanged(loudest);
    this.#dominant = loudest;
    this.#listening = setTimeout(() => this.#listen(), LISTEN_EVERY);
  }
}
