import { type LocalTrack, Track, type TrackName } from "./Track";

/** What two browsers send each other. */
export interface Signal {
  description?: RTCSessionDescriptionInit;
  candidate?: RTCIceCandidateInit;
  /** The sender's tracks, each with whether it is enabled. */
  published?: Partial<Record<TrackName, boolean>>;
}

interface PeerSettings {
  sid: string;
  identity: string;
  /** Of two participants, the one who came later makes the offers. */
  makesOffers: boolean;
  iceServers: RTCIceServer[];
  localTracks: ReadonlyMap<TrackName, LocalTrack>;
  send(signal: Signal): void;
}

/** A connection has one line for each name from the start: tracks come and go without a new offer. */
const lines: readonly TrackName[] = ["audio", "video", "screenshare"];

/** Another participant of a room, and the direct connection to that browser. */
export class Peer {
  /** Called when one of the participant's tracks has come, has gone, or was switched on or off. */
  onTrack: ((change: "subscribed" | "unsubscribed" | "switched", track: Track) => void) | undefined;
  readonly tracks = new Map<TrackName, Track>();
  readonly #connection: RTCPeerConnection;
  #steps = Promise.resolve();

  constructor(readonly settings: PeerSettings) {
    const connection = new RTCPeerConnection({ iceServers: settings.iceServers, bundlePolicy: "max-bundle" });
    this.#connection = connection;
    connection.onicecandidate = ({ candidate }) =>
      candidate && settings.send({ candidate: candidate.toJSON() });
    if (!settings.makesOffers) return;
    connection.onnegotiationneeded = () => this.#inTurn(() => this.#describe());
    connection.onconnectionstatechange = () =>
      connection.connectionState === "failed" && connection.restartIce();
    for (const name of lines) connection.addTransceiver(name === "audio" ? "audio" : "video");
  }

  get sid(): string {
    return this.settings.sid;
  }

  get identity(): string {
    return this.settings.identity;
  }

  /** How loud the participant is at this moment, from 0 to 1. */
  get audioLevel(): number {
    if (!this.tracks.get("audio")?.isEnabled) return 0;
    return this.#line("audio")?.receiver.getSynchronizationSources()[0]?.audioLevel ?? 0;
  }

  receive({ description, candidate, published }: Signal): void {
    this.#inTurn(async () => {
      if (description) await this.#connection.setRemoteDescription(description);
      if (description?.type === "offer") await this.#describe();
      if (candidate) await this.#connection.addIceCandidate(candidate);
      if (published) for (const name of lines) this.#follow(name, published[name]);
    });
  }

  /** Sends the local tracks as they are now. */
  publish(): void {
    this.#inTurn(() => this.#sendTracks());
  }

  close(): void {
    this.#connection.close();
    for (const track of this.tracks.values()) track.detach();
  }

  /** Makes the offer, or the answer to one. */
  async #describe(): Promise<void> {
    for (const line of this.#connection.getTransceivers()) line.direction = "sendrecv";
    await this.#connection.setLocalDescription();
    this.settings.send({ description: this.#connection.localDescription?.toJSON() });
    await this.#sendTracks();
  }

  async #sendTracks(): Promise<void> {
    if (!this.#connection.localDescription) return; // they go with the description
    const { localTracks, send } = this.settings;
    await Promise.all(
      lines.map((name) => this.#line(name)?.sender.replaceTrack(localTracks.get(name)?.media ?? null)),
    );
    send({
      published: Object.fromEntries([...localTracks].map(([name, { isEnabled }]) => [name, isEnabled])),
    });
  }

  #follow(name: TrackName, isEnabled: boolean | undefined): void {
    const known = this.tracks.get(name);
    const media = this.#line(name)?.receiver.track;
    if (!media || known?.isEnabled === isEnabled) return;
    const track = known ?? new Track(name, media);
    track.isEnabled = Boolean(isEnabled);
    if (isEnabled === undefined) {
      this.tracks.delete(name);
      this.onTrack?.("unsubscribed", track);
    } else {
      this.tracks.set(name, track);
      this.onTrack?.(known ? "switched" : "subscribed", track);
    }
  }

  #line(name: TrackName): RTCRtpTransceiver | undefined {
    return this.#connection.getTransceivers()[lines.indexOf(name)];
  }

  #inTurn(step: () => Promise<void>): void {
    const isOpen = () => this.#connection.signalingState !== "closed";
    const run = this.#steps.then(() => (isOpen() ? step() : undefined));
    this.#steps = run.catch(() => undefined);
    // The page reports what nobody handles. A step that the end of the call has cut short is no failure.
    void run.catch((error) => isOpen() && Promise.reject(error));
  }
}
